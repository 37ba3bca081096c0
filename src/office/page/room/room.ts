import { $ } from '../../../base/page/dom.js';
import { changed } from '../events.js';
import { watchPointer } from './pointer.js';
import { A, IDS } from './records.js';
import { Scene } from './scene.js';
import { releasePendingWalks, seatWalkers, stepAgent } from './walking.js';

/** Milliseconds between frames while nobody walks, and while nobody works either. */
const TYPING = 83;
const RESTING = 166;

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
  scene.paint(clock);

  // A timer costs far less than idle animation frames, but only those stop while the window is hidden.
  if (document.hidden || IDS.some((id) => A[id].path)) {
    requestAnimationFrame(frame);
    return;
  }
  const busy = IDS.some((id) => A[id].state === 'working');
  setTimeout(() => frame(performance.now()), busy ? TYPING : RESTING);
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
