import { h } from '../../../base/page/dom.js';
import type { AgentRuntime, Point } from '../../core/job.js';
import { MAP_W, MASTER_DESK } from '../../core/routes.js';
import { bubbleOf, drawBubble } from './bubbles.js';
import { drawFigure, STEPS, WALK_H } from './figures.js';
import { facing, untilTurn, waves } from './walking.js';

const STEPS_A_SECOND = 8;

/** A walker's own little picture, in map pixels: room for the figure, an outstretched arm and the bubble. */
const W = 96;
const H = 104;
/** Where its feet stand in it. */
const [FOOT_X, FOOT_Y] = [W / 2, H - 8];

/** At the owner's desk everybody has a place of their own. */
function feetAt({ aside = 0 }: AgentRuntime, [x, y]: Point): string {
  const shown = x === MASTER_DESK[0] && y === MASTER_DESK[1] ? x + aside : x;
  return `translate(${(100 * (shown - FOOT_X)) / W}%, ${(100 * (y - FOOT_Y)) / H}%)`;
}

interface Walker {
  place: HTMLElement;
  /** The steps of its walk side by side, of which the place shows one. */
  steps: HTMLCanvasElement;
  moves: Animation[];
  /** The straight part of the way, or what it does at the desk. */
  leg: string;
}

/**
 * Who walks is a small picture of its own over the map, and the browser moves it and its legs along each straight part
 * of the way by itself. Painted into the map, every step would put the whole page on the screen anew.
 */
export class Walkers {
  private shown = new Map<string, Walker>();

  constructor(private place: HTMLElement) {}

  show(agents: AgentRuntime[]): void {
    for (const [id, { place }] of this.shown)
      if (!agents.some((agent) => agent.id === id)) {
        place.remove();
        this.shown.delete(id);
      }
    const byDepth = agents.toSorted((a, b) => a.pos[1] - b.pos[1]);
    for (const [depth, agent] of byDepth.entries()) {
      const walker = this.shown.get(agent.id) ?? this.add(agent.id);
      const { style } = walker.place;
      // The browser arranges the whole page anew for each change.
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
  // At a corner the agent itself turns with its next step.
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
    place.animate([{ transform: feetAt(agent, pos) }, { transform: feetAt(agent, to) }], {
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
