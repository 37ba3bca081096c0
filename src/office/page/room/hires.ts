import { TERMS } from '../../core/defaults.js';
import { ARTIST } from '../../core/desks.js';
import { routeToMaster } from '../../core/routes.js';
import { HIRES } from '../../core/templates/index.js';
import { changed } from '../events.js';
import { S, save } from '../state/office.js';
import { A, FIGURES, HIRE_ON, IDS, newAgent } from './records.js';
import { startWalk } from './walking.js';

/**
 * Brings a hire into the office. Returns false if they were already there. `walkIn` shows them walking to their
 * desk.
 */
export function enableHire(id: string, walkIn = false): boolean {
  const hire = HIRES[id];
  if (!hire || HIRE_ON[id]) return false;
  HIRE_ON[id] = true;
  for (const [neighbour, dx] of Object.entries(hire.shift ?? {})) moveSeat(neighbour, dx);

  const [x, top] = hire.sprite;
  FIGURES[id] = {
    x: x - 17,
    y: top,
    w: 34,
    h: hire.seat[1] - top,
    cut: 0,
    head: [x - 15, top, x + 15, top + 28],
    figure: [x - 17, top + 2, x + 17, hire.seat[1]],
  };
  A[id] = newAgent(id, hire.seat);

  const [role, instr, web, t3d] = hire.agent;
  S.team[id] ??= { name: role, role, instr, web, t3d, ...TERMS };
  if (id === ARTIST) S.team[id].img = true;
  if (hire.biz) S.team[id].biz = true;
  save();

  if (!IDS.includes(id)) IDS.push(id);
  if (walkIn && !document.hidden) startWalk(A[id], routeToMaster(id, A[id].seat).toReversed(), 'returning');
  changed('agents');
  return true;
}

/**
 * Takes a hire out of the office. Returns false if they aren't there or still have work. Their team entry is
 * kept in case they come back.
 */
export function disableHire(id: string): boolean {
  const agent = A[id];
  if (!HIRE_ON[id] || !agent || agent.state !== 'idle' || agent.queue.length) return false;
  HIRE_ON[id] = false;
  IDS.splice(IDS.indexOf(id), 1);
  delete A[id];
  changed('active', 'agents');
  return true;
}

function moveSeat(id: string, dx: number): void {
  const figure = FIGURES[id];
  const agent = A[id];
  figure.x += dx;
  for (const box of [figure.head, figure.figure]) {
    box[0] += dx;
    box[2] += dx;
  }
  agent.seat[0] += dx;
  if (!agent.path) agent.pos = [...agent.seat];
}
