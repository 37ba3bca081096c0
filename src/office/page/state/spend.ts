import { fields, list, number, text } from '../../../base/core/read.js';
import { isRecord } from '../../../base/core/result.js';
import { costNote as costNoteOf } from '../../core/typical_cost.js';
import { addSpend, limitReached, type Spent } from '../../core/spend.js';
import type { InboxItem } from '../../core/state.js';
import { provide } from '../actions.js';
import { changed } from '../events.js';
import { savedKeys, provOf } from './keys.js';
import { rollMonth, S, save } from './office.js';
import { noteUnderWay } from './under_way.js';

/** Bills that may come of work under way. They outlive the page, which may end at any moment. */
const open = new Set<{ agent: string; cost: number; lost?: InboxItem }>();

/** Notes what a service may bill from now on. Call the result once the real price is counted. */
export function mayBill(agent: string, cost: number, lost?: InboxItem): () => void {
  const bill = { agent, cost, lost };
  open.add(bill);
  noteUnderWay({ bills: [...open] });
  return () => {
    if (open.delete(bill)) noteUnderWay({ bills: [...open] });
  };
}

/** At a start: counts what the last run of the page couldn't count any more, and returns what to tell of it. */
export function countBills(bills: unknown): InboxItem[] {
  const left = list(bills).map(fields);
  for (const { agent, cost } of left) countSpend(text(agent), number(cost));
  return left.flatMap(({ lost }) => (isRecord(lost) ? [lost as unknown as InboxItem] : []));
}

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

/** Adds to the month and tells the meter. */
export function addToMonth(spent: Spent): void {
  rollMonth();
  addSpend(S.usage, spent);
  save();
  changed('meter');
}

/** Adds what an agent's work cost to the month. */
export function countSpend(agent: string, cost: number, inTok = 0, outTok = 0): void {
  if (cost > 0 || inTok > 0 || outTok > 0) addToMonth({ agent, cost, inTok, outTok });
}

/** The line about money under an agent's role. */
export function costNote(id: string): string {
  return costNoteOf(S.settings, S.team[id]!, provOf(id), savedKeys);
}

provide({ overBudget });
