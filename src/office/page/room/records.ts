import { BASE_IDS } from '../../core/desks.js';
import type { AgentRuntime, Point } from '../../core/job.js';
import { PEOPLE, seatOf, type SeatedFigure } from '../../core/people.js';

/**
 * Ids of the agents who are in the office now, in the order in which they are drawn and listed: the 16 desks,
 * then each hire in the order they joined.
 */
export const IDS: string[] = [...BASE_IDS];

/** Whether a hire is in the office now, by id. */
export const HIRE_ON: Record<string, boolean> = {};

/** Where everybody sits now. A hire adds their own figure and may move a neighbor's. */
export const FIGURES: Record<string, SeatedFigure> = structuredClone(PEOPLE);

export function newAgent(id: string, seat: Point): AgentRuntime {
  return {
    id,
    seat: [...seat],
    pos: [...seat],
    state: 'idle',
    path: null,
    seg: 0,
    dir: 'down',
    walkT: 0,
    pause: 0,
    queue: [],
    job: null,
    phase: Math.random() * 10,
    errorUntil: 0,
  };
}

/** The agents who are in the office now: what each is doing, and where they are on the map. */
export const A: Record<string, AgentRuntime> = Object.fromEntries(
  BASE_IDS.map((id) => [id, newAgent(id, seatOf(FIGURES[id]))]),
);
