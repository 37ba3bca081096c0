import type { AgentRuntime, Point } from '../../core/job.js';
import { routeToMaster } from '../../core/routes.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { A, IDS } from './records.js';

/** Map pixels per second. */
const WALK_SPEED = 140;
/** Seconds that an agent stands at the Master Office desk. */
const HAND_OVER = 1.6;

/** Places at the desk, in map pixels beside its middle. They are taken in this order. */
const PLACES = [-74, 74, -134];

/**
 * Matches if the owner's system asks for less motion. Agents then appear at the desk and back in their seats
 * without walking.
 */
export const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');

function freePlace(): number {
  const taken = Object.values(A).map(({ aside }) => aside);
  return PLACES.find((place) => !taken.includes(place)) ?? PLACES[0];
}

export function startWalk(agent: AgentRuntime, path: Point[], state: 'delivering' | 'returning'): void {
  agent.path = path.map(([x, y]) => [x, y]);
  agent.seg = 0;
  agent.pos = [...agent.path[0]];
  agent.state = state;
  agent.pause = 0;
  if (!reducedMotion.matches) return;
  agent.seg = path.length - 1;
  agent.pos = [...path.at(-1)!];
  agent.aside = state === 'delivering' ? freePlace() : 0;
}

export function sitDown(agent: AgentRuntime): void {
  agent.path = null;
  agent.aside = 0;
  agent.pos = [...agent.seat];
  agent.pause = 0;
  agent.state = 'idle';
  agent.job = null;
}

export function stepAgent(agent: AgentRuntime, seconds: number): void {
  if (!agent.path) return;
  if (agent.pause > 0) {
    agent.pause -= seconds;
    if (agent.pause <= 0) onPauseEnd(agent);
    return;
  }
  const target = agent.path[agent.seg + 1];
  if (!target) {
    onArrive(agent);
    return;
  }
  const [dx, dy] = [target[0] - agent.pos[0], target[1] - agent.pos[1]];
  const left = Math.hypot(dx, dy);
  const step = WALK_SPEED * seconds;
  if (left > 0) agent.dir = facing(dx, dy);
  agent.walkT += seconds;
  if (left <= step) {
    agent.pos = [...target];
    agent.seg++;
    if (agent.state === 'returning') agent.aside = 0;
    else if (agent.seg === agent.path.length - 2) agent.aside = freePlace();
  } else {
    agent.pos = [agent.pos[0] + (dx / left) * step, agent.pos[1] + (dy / left) * step];
  }
}

/**
 * Whether an agent at the desk is waving. They hand over their work in the first half of the pause and wave in
 * the second.
 */
export const waves = ({ pause }: AgentRuntime): boolean => pause > 0 && pause <= HAND_OVER / 2;

/** Seconds until the agent reaches the next corner, or changes the gesture at the desk. */
export function untilTurn(agent: AgentRuntime): number {
  const { path, seg, pos, pause } = agent;
  if (pause > 0) return waves(agent) ? pause : pause - HAND_OVER / 2;
  const to = path?.[seg + 1];
  return to ? Math.hypot(to[0] - pos[0], to[1] - pos[1]) / WALK_SPEED : 0;
}

export function facing(dx: number, dy: number): AgentRuntime['dir'] {
  if (Math.abs(dx) > Math.abs(dy)) return dx > 0 ? 'right' : 'left';
  return dy > 0 ? 'down' : 'up';
}

function onArrive(agent: AgentRuntime): void {
  if (agent.state === 'delivering') {
    agent.dir = 'up';
    agent.pause = HAND_OVER;
    return;
  }
  rest(agent);
}

/** Seats the agent and starts their next queued job, or else a walk that was postponed. */
export function rest(agent: AgentRuntime): void {
  sitDown(agent);
  changed('active');
  office.nextInQueue(agent);
  if (agent.pendingWalk) releasePendingWalks();
}

function onPauseEnd(agent: AgentRuntime): void {
  agent.pause = 0;
  if (agent.state !== 'delivering' || !agent.path) return;
  startWalk(agent, agent.path.toReversed(), 'returning');
  changed('active');
}

const owesWalk = (agent: AgentRuntime) => agent.pendingWalk && agent.state === 'idle' && !agent.path;

/** Starts the walks that were postponed while the window was hidden, one after another. */
export function releasePendingWalks(): void {
  IDS.map((id) => A[id])
    .filter(owesWalk)
    .forEach((agent, place) => {
      setTimeout(
        () => {
          if (document.hidden || !owesWalk(agent)) return;
          agent.pendingWalk = false;
          startWalk(agent, routeToMaster(agent.id, agent.seat), 'delivering');
          changed('active');
        },
        350 + 900 * place,
      );
    });
}

/**
 * Seats everybody when the window is hidden. No frames are drawn then, so walks wouldn't end, and queued jobs
 * would wait for them.
 */
export function seatWalkers(): void {
  const walkers = IDS.map((id) => A[id]).filter((agent) => agent.path);
  for (const agent of walkers) {
    if (agent.state === 'delivering' && agent.pause <= 0) agent.pendingWalk = true;
    sitDown(agent);
    office.nextInQueue(agent);
  }
  if (walkers.length) changed('active');
}
