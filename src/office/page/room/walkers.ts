import { h } from '../../../base/page/dom.js';
import type { AgentRuntime, Point } from '../../core/job.js';
import { MAP_W, MASTER_DESK } from '../../core/routes.js';
import { bubbleOf, drawBubble } from './bubbles.js';
import { drawFigure, STEPS, WALK_H } from './figures.js';
import { facing, untilTurn, waves } from './walking.js';

const STEPS_A_SECOND = 8;

/** Size of a walker's picture in map pixels. It has room for the figure, an outstretched arm and the bubble. */
const W = 124;
const H = 104;
/** Where the walker's feet are in that picture. */
const [FOOT_X, FOOT_Y] = [W / 2, H - 8];

/** y of the path along the owner's desk. Agents who come or leave pass in front of those who stand at the desk. */
const LANE = MASTER_DESK[1] + 28;

/** One straight part of a route, as it is shown. At the desk, each agent is moved `aside` to a place of their own. */
function seenWay(aside: number, from: Point, to: Point): Point[] {
  const [x, y] = MASTER_DESK;
  const atDesk = (p: Point) => p[0] === x && p[1] === y;
  const inLane = (p: Point): Point => [p[0], p[1] === y ? LANE : p[1]];
  const place: Point[] = [
    [x + aside, y],
    [x + aside, LANE],
  ];
  if (atDesk(from)) return atDesk(to) ? [place[0], place[0]] : [...place, inLane(to)];
  return atDesk(to) ? [inLane(from), ...place.toReversed()] : [inLane(from), inLane(to)];
}

function keyframes(way: Point[]): Keyframe[] {
  const lengths = way.map(([x, y], i) => (i ? Math.hypot(x - way[i - 1][0], y - way[i - 1][1]) : 0));
  const whole = lengths.reduce((sum, length) => sum + length) || 1;
  let walked = 0;
  return way.map(([x, y], i) => ({
    offset: i < way.length - 1 ? (walked += lengths[i]) / whole : 1,
    transform: `translate(${(100 * (x - FOOT_X)) / W}%, ${(100 * (y - FOOT_Y)) / H}%)`,
  }));
}

interface Walker {
  place: HTMLElement;
  /** The pictures of the walk cycle side by side. `place` shows one of them at a time. */
  steps: HTMLCanvasElement;
  moves: Animation[];
  /** Names the current part of the route, or the gesture at the desk. A new animation starts when it changes. */
  leg: string;
}

/**
 * Shows each walking agent as a small picture above the map. The browser animates it and its legs along each
 * straight part of the route. If walkers were painted into the map, every step would redraw the whole page.
 */
export class Walkers {
  private shown = new Map<string, Walker>();

  constructor(private place: HTMLElement) {}

  show(agents: AgentRuntime[]): void {
    for (const [id, { place, moves }] of this.shown)
      if (!agents.some((agent) => agent.id === id)) {
        // The leg animation never ends by itself, and the browser would keep the picture in memory for it.
        for (const move of moves) move.cancel();
        place.remove();
        this.shown.delete(id);
      }
    const depthOf = ({ pos, pause }: AgentRuntime) => pos[1] + (pause > 0 ? 0 : 1);
    const byDepth = agents.toSorted((a, b) => depthOf(a) - depthOf(b));
    for (const [depth, agent] of byDepth.entries()) {
      const walker = this.shown.get(agent.id) ?? this.add(agent.id);
      const { style } = walker.place;
      // Set it only if it differs, because the browser lays out the whole page each time it is set.
      if (style.zIndex !== String(depth)) style.zIndex = String(depth);
      const leg = [agent.state, agent.seg, agent.pause > 0, waves(agent)].join(' ');
      if (leg !== walker.leg) go(agent, walker);
      walker.leg = leg;
    }
  }

  private add(id: string): Walker {
    const steps = h('canvas', { width: W * STEPS, height: H });
    const place = h('div.walker', { style: `width: ${(100 * W) / MAP_W}%` }, steps);
    const walker = { place, steps, moves: [], leg: '' };
    this.place.append(place);
    this.shown.set(id, walker);
    return walker;
  }
}

function go(agent: AgentRuntime, walker: Walker): void {
  const { place, steps } = walker;
  const { pos, path, seg, pause, walkT } = agent;
  const to = pause > 0 ? pos : (path?.[seg + 1] ?? pos);
  // At a corner, `agent.dir` is still the old direction until the next step.
  const dir = to === pos ? agent.dir : facing(to[0] - pos[0], to[1] - pos[1]);
  const g = steps.getContext('2d')!;
  g.clearRect(0, 0, steps.width, H);
  const bubble = bubbleOf(agent, 0);
  for (let step = 0; step < STEPS; step++) {
    g.save();
    g.translate(step * W + FOOT_X, FOOT_Y);
    drawFigure(g, { ...agent, dir }, step);
    if (bubble) drawBubble(g, [0, -WALK_H - 4], bubble);
    g.restore();
  }

  for (const move of walker.moves) move.cancel();
  walker.moves = [
    place.animate(keyframes(seenWay(agent.aside ?? 0, pos, to)), {
      duration: untilTurn(agent) * 1000,
      fill: 'forwards',
    }),
  ];
  if (pause > 0) return;
  const round = (1000 * STEPS) / STEPS_A_SECOND;
  const legs = steps.animate([{ transform: 'translateX(0)' }, { transform: 'translateX(-100%)' }], {
    duration: round,
    easing: `steps(${STEPS})`,
    iterations: Infinity,
  });
  legs.currentTime = (walkT * 1000) % round;
  walker.moves.push(legs);
}
