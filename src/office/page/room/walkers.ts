import { h } from '../../../base/page/dom.js';
import type { AgentRuntime, Point } from '../../core/job.js';
import { MAP_W, MASTER_DESK } from '../../core/routes.js';
import { bubbleOf, drawBubble } from './bubbles.js';
import { drawFigure, WALK_H } from './figures.js';
import { untilTurn } from './walking.js';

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
  picture: HTMLCanvasElement;
  /** The straight part of the way that the browser moves it along now. */
  leg: string;
  walk?: Animation;
  look: string;
}

/**
 * Who walks is a small picture of its own over the map, and the browser moves it along each straight part of the way
 * by itself. Painted into the map, every step would put the whole page on the screen anew.
 */
export class Walkers {
  private shown = new Map<string, Walker>();

  constructor(private place: HTMLElement) {}

  show(agents: AgentRuntime[]): void {
    for (const [id, { picture }] of this.shown)
      if (!agents.some((agent) => agent.id === id)) {
        picture.remove();
        this.shown.delete(id);
      }
    for (const agent of agents) this.move(agent, this.shown.get(agent.id) ?? this.add(agent.id));
  }

  private add(id: string): Walker {
    const picture = h('canvas.walker', { width: W, height: H, style: `width: ${(100 * W) / MAP_W}%` });
    const walker = { picture, leg: '', look: '' };
    this.place.append(picture);
    this.shown.set(id, walker);
    return walker;
  }

  private move(agent: AgentRuntime, walker: Walker): void {
    const { picture } = walker;
    picture.style.zIndex = String(Math.round(agent.pos[1]));
    const leg = [agent.state, agent.seg, agent.pause > 0].join(' ');
    if (leg !== walker.leg) {
      walker.leg = leg;
      const to = agent.pause > 0 ? agent.pos : (agent.path?.[agent.seg + 1] ?? agent.pos);
      walker.walk?.cancel();
      walker.walk = picture.animate(
        [{ transform: feetAt(agent, agent.pos) }, { transform: feetAt(agent, to) }],
        {
          duration: untilTurn(agent) * 1000,
          fill: 'forwards',
        },
      );
    }
    const bubble = bubbleOf(agent, 0);
    const look = [agent.dir, Math.floor(agent.walkT * 8), agent.pause > 0, agent.pause > 0.8, bubble].join(
      ' ',
    );
    if (look === walker.look) return;
    walker.look = look;
    const g = walker.picture.getContext('2d')!;
    g.clearRect(0, 0, W, H);
    g.save();
    g.translate(FOOT_X, FOOT_Y);
    drawFigure(g, agent);
    if (bubble) drawBubble(g, [0, -WALK_H - 4], bubble);
    g.restore();
  }
}
