import { BASE_IDS } from '../../core/desks.js';
import type { AgentRuntime, Point } from '../../core/job.js';
import { PEOPLE, seatOf, type SeatedFigure } from '../../core/people.js';

/** The agents in the office, in drawing and listing order: the desks, then each hire as it joined. */
export const IDS: string[] = [...BASE_IDS];

/** Hire id to true while that hire is in the office. */
export const HIRE_ON: Record<string, boolean> = {};

/** Where everyone sits now: a hire adds its own figure and may move a neighbour's. */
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

/** Everyone who is in the office, as on screen. */
export const A: Record<string, AgentRuntime> = Object.fromEntries(
  BASE_IDS.map((id) => [id, newAgent(id, seatOf(FIGURES[id]))]),
);
