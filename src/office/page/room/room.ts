import { $ } from '../../../base/page/dom.js';
import { changed, whenChanged } from '../events.js';
import { isHopping } from './figures.js';
import { watchPointer } from './pointer.js';
import { A, IDS } from './records.js';
import { Scene } from './scene.js';
import { Walkers } from './walkers.js';
import { releasePendingWalks, seatWalkers, stepAgent, reducedMotion, untilTurn } from './walking.js';

/**
 * Milliseconds between frames: while an agent works, while somebody walks or the mascot hops, and while nobody
 * moves.
 */
const TYPING = 83;
const MOVING = 166;
const RESTING = 500;

let scene: Scene;
let walkers: Walkers;
let last = 0;
let next = 0;
/** Animation time in seconds. Breathing, typing and hopping follow it. */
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
  whenChanged('active', wake);
  requestAnimationFrame(frame);
}

function stepAll(): void {
  const now = performance.now();
  const seconds = (now - last) / 1000;
  last = now;
  // Limited, so that nobody jumps across the map after a slow frame.
  const passed = Math.min(seconds, 0.2);
  if (!reducedMotion.matches) clock += Math.min(seconds, 1);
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
  // Timers cost far less power than animation frames. While the window is hidden, an animation frame is
  // requested instead, because the browser holds it back until the window shows again.
  if (document.hidden) requestAnimationFrame(frame);
  else {
    const calm = isHopping(clock) || agents.some(({ path }) => path) ? MOVING : RESTING;
    const beat = agents.some(({ state }) => state === 'working') ? TYPING : calm;
    // Draw the next frame early if a walker reaches a corner before it. Otherwise they would stand there for a
    // moment.
    const turns = agents.filter(({ path }) => path).map((agent) => untilTurn(agent) * 1000);
    clearTimeout(next);
    next = setTimeout(frame, Math.min(beat, ...turns));
  }
}

/** Draws at once when an agent starts to work or to walk. The next frame may be half a second away. */
function wake(): void {
  if (document.hidden) return;
  clearTimeout(next);
  next = setTimeout(frame);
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
