import { $ } from '../../../base/page/dom.js';
import { changed } from '../events.js';
import { watchPointer } from './pointer.js';
import { A, IDS } from './records.js';
import { Scene } from './scene.js';
import { Walkers } from './walkers.js';
import { releasePendingWalks, seatWalkers, stepAgent, untilTurn } from './walking.js';

/** Milliseconds between frames while somebody works or walks, and while nobody does. */
const TYPING = 83;
const RESTING = 166;

let scene: Scene;
let walkers: Walkers;
let last = 0;
/** Seconds of drawn time; drives everything that breathes, types and hops. */
let clock = 0;

export function startRoom(): void {
  const map = $<HTMLCanvasElement>('#map');
  const g = map.getContext('2d', { alpha: false })!;
  g.imageSmoothingEnabled = false;
  scene = new Scene(g);
  walkers = new Walkers($('#walkers'));
  watchPointer(map);
  map.addEventListener('contextrestored', () => scene.forget());
  document.addEventListener('visibilitychange', onVisibility);
  requestAnimationFrame(frame);
}

function frame(now: number): void {
  const seconds = Math.max(0, (now - last) / 1000);
  last = now;
  clock += Math.min(seconds, 0.2);
  // A stalled frame never makes anyone jump.
  for (const id of IDS) stepAgent(A[id], Math.min(seconds, 0.1));
  nextFrame();
  walkers.show(IDS.map((id) => A[id]).filter(({ path }) => path));
  scene.paint(clock);
}

function nextFrame(): void {
  const agents = IDS.map((id) => A[id]);
  const walking = agents.filter(({ path }) => path);
  // Timers cost far less than animation frames, but only those stop while the window is hidden.
  if (document.hidden) requestAnimationFrame(frame);
  else {
    const busy = walking.length > 0 || agents.some(({ state }) => state === 'working');
    // Nobody waits at a corner for the next beat.
    const turns = walking.map((agent) => untilTurn(agent) * 1000);
    setTimeout(() => frame(performance.now()), Math.min(busy ? TYPING : RESTING, ...turns));
  }
}

function onVisibility(): void {
  if (document.hidden) {
    seatWalkers();
    return;
  }
  last = performance.now();
  scene.forget();
  releasePendingWalks();
  changed('active');
}
