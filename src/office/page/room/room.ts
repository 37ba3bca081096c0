import { $ } from '../../../base/page/dom.js';
import { changed } from '../events.js';
import { watchPointer } from './pointer.js';
import { A, IDS } from './records.js';
import { Scene } from './scene.js';
import { releasePendingWalks, seatWalkers, stepAgent } from './walking.js';

/** Milliseconds between frames while nobody walks, and while nobody works either. */
const TYPING = 83;
const RESTING = 166;
/** Milliseconds without an animation frame after which a walk goes on by timer. */
const LATE = 150;

let scene: Scene;
let last = 0;
/** Seconds of drawn time; drives everything that breathes, types and hops. */
let clock = 0;

export function startRoom(): void {
  const map = $<HTMLCanvasElement>('#map');
  const g = map.getContext('2d', { alpha: false })!;
  g.imageSmoothingEnabled = false;
  scene = new Scene(g);
  watchPointer(map);
  map.addEventListener('contextrestored', () => scene.forget());
  document.addEventListener('visibilitychange', onVisibility);
  requestAnimationFrame(frame);
}

function frame(now: number): void {
  // An animation frame's time may lie a little before the last timer's.
  const seconds = Math.max(0, (now - last) / 1000);
  last = now;
  clock += Math.min(seconds, 0.2);
  // A stalled frame never makes anyone jump.
  for (const id of IDS) stepAgent(A[id], Math.min(seconds, 0.1));
  nextFrame();
  scene.paint(clock);
}

function nextFrame(): void {
  const agents = IDS.map((id) => A[id]);
  // A timer costs far less than idle animation frames, but only those stop while the window is hidden.
  if (document.hidden) requestAnimationFrame(frame);
  else if (!agents.some(({ path }) => path))
    setTimeout(
      () => frame(performance.now()),
      agents.some(({ state }) => state === 'working') ? TYPING : RESTING,
    );
  else {
    // A system may stop the frames of a window that it doesn't call hidden, and the next task waits for the walk.
    const late = setTimeout(() => {
      cancelAnimationFrame(soon);
      frame(performance.now());
    }, LATE);
    const soon = requestAnimationFrame((now) => {
      clearTimeout(late);
      frame(now);
    });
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
