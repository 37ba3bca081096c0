import { $ } from '../../../base/page/dom.js';
import { changed } from '../events.js';
import { watchPointer } from './pointer.js';
import { A, IDS } from './records.js';
import { Scene } from './scene.js';
import { Walkers } from './walkers.js';
import { releasePendingWalks, seatWalkers, stepAgent, still, untilTurn } from './walking.js';

/** Milliseconds between frames while somebody types, and while nobody does. */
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
  scene = new Scene(g);
  walkers = new Walkers($('#walkers'));
  watchPointer(map, stepAll);
  map.addEventListener('contextrestored', () => scene.forget());
  new ResizeObserver(([{ devicePixelContentBoxSize: size }]) => {
    scene.fit(size[0].inlineSize);
    scene.paint(clock);
  }).observe(map, { box: 'device-pixel-content-box' });
  document.addEventListener('visibilitychange', onVisibility);
  requestAnimationFrame(frame);
}

function stepAll(): void {
  const now = performance.now();
  const seconds = (now - last) / 1000;
  last = now;
  // A stalled frame never makes anyone jump.
  const passed = Math.min(seconds, 0.2);
  if (!still.matches) clock += passed;
  for (const id of IDS) stepAgent(A[id], passed);
}

function frame(): void {
  stepAll();
  nextFrame();
  walkers.show(IDS.map((id) => A[id]).filter(({ path }) => path));
  scene.paint(clock);
}

function nextFrame(): void {
  const agents = IDS.map((id) => A[id]);
  // Timers cost far less than animation frames, but only those stop while the window is hidden.
  if (document.hidden) requestAnimationFrame(frame);
  else {
    const beat = agents.some(({ state }) => state === 'working') ? TYPING : RESTING;
    // Nobody waits at a corner for the next beat.
    const turns = agents.filter(({ path }) => path).map((agent) => untilTurn(agent) * 1000);
    setTimeout(frame, Math.min(beat, ...turns));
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
