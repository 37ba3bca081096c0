import { costNote as costNoteOf } from '../../core/typical_cost.js';
import { limitReached } from '../../core/spend.js';
import { provide } from '../actions.js';
import { changed } from '../events.js';
import { KS, provOf } from './keys.js';
import { rollMonth, S, save } from './office.js';

/** Estimates of the text tasks now running: together they must not pass the monthly limit either. */
let reserved = 0;

/** Counts an estimate against the limit until the answer's real price is known; call the result to give it back. */
export function reserve(dollars: number): () => void {
  reserved += dollars;
  return () => {
    reserved = Math.max(0, reserved - dollars);
    dollars = 0;
  };
}

/** Empty, or the sentence that says why the agent may not spend now. */
export function overBudget(id: string): string {
  rollMonth();
  return limitReached(S, id, reserved);
}

/** Adds what an agent's work cost to the month. Nothing ever takes spend away again. */
export function countSpend(id: string, dollars: number, inTok = 0, outTok = 0): void {
  const [cost, input, output] = [dollars, inTok, outTok].map((n) =>
    Number.isFinite(n) && n > 0 ? n : 0,
  ) as [number, number, number];
  if (!cost && !input && !output) return;
  rollMonth();
  const { usage } = S;
  usage.cost += cost;
  usage.agents[id] = (usage.agents[id] ?? 0) + cost;
  usage.inTok += input;
  usage.outTok += output;
  save();
  changed('meter');
}

/** The line about money under an agent's role. */
export function costNote(id: string): string {
  return costNoteOf(S.settings, S.team[id]!, provOf(id), KS);
}

provide({ overBudget });
