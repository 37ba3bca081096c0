import { $ } from '../../../base/page/dom.js';
import { changed } from '../events.js';
import { bubbleOf, drawBubble } from './bubbles.js';
import { bobOf, drawMascot, drawSeated, drawWalker, hopOf } from './figures.js';
import { IMG } from './pictures.js';
import { watchPointer } from './pointer.js';
import { A, HIRE_ON, IDS } from './records.js';
import { releasePendingWalks, seatWalkers, stepAgent } from './walking.js';

/** Milliseconds between frames while nobody walks. */
const RESTING = 83;

let g: CanvasRenderingContext2D;
let last = 0;
/** Seconds of drawn time; drives everything that breathes, types and hops. */
let clock = 0;

export function startRoom(): void {
  const map = $<HTMLCanvasElement>('#map');
  g = map.getContext('2d', { alpha: false })!;
  g.imageSmoothingEnabled = false;
  watchPointer(map);
  document.addEventListener('visibilitychange', onVisibility);
  requestAnimationFrame(frame);
}

function frame(now: number): void {
  requestAnimationFrame(frame);
  if (now - last < RESTING && !IDS.some((id) => A[id].path)) return;
  const seconds = Math.min((now - last) / 1000, 0.1);
  last = now;
  clock += seconds;
  for (const id of IDS) stepAgent(A[id], seconds);
  draw();
}

function draw(): void {
  if (IMG.plate) g.drawImage(IMG.plate, 0, 0);
  if (HIRE_ON['17'] && IMG.hire_o4) g.drawImage(IMG.hire_o4, 741, 46);
  drawMascot(g, hopOf(clock));

  const agents = IDS.map((id) => A[id]);
  for (const { id, path } of agents) if (!path) drawSeated(g, id, bobOf(id, clock));
  const walkers = agents.filter((agent) => agent.path).sort((a, b) => a.pos[1] - b.pos[1]);
  for (const walker of walkers) drawWalker(g, walker);
  for (const agent of agents) {
    const bubble = bubbleOf(agent, clock);
    if (bubble) drawBubble(g, agent, bubble);
  }
}

function onVisibility(): void {
  if (document.hidden) {
    seatWalkers();
    return;
  }
  last = performance.now();
  releasePendingWalks();
  changed('active');
}
