import { number, text } from '../../../base/core/read.js';
import { isRecord, type Fields } from '../../../base/core/result.js';
import type { Attachment } from '../../../ai/core/request.js';
import { money } from '../../../base/core/money.js';
import { costNote as costNoteOf, filesCost } from '../../core/typical_cost.js';
import { addSpend, limitReached, type Spent } from '../../core/spend.js';
import type { InboxItem } from '../../core/state.js';
import { changed } from '../events.js';
import { savedKeys, provOf } from './keys.js';
import { rollMonth, S, save } from './office.js';
import { reserved } from './under_way.js';

/** At a start: counts what the last run of the page couldn't count any more, and returns what to tell of it. */
export function countBills(bills: readonly Fields[]): InboxItem[] {
  for (const { agent, cost } of bills) countSpend(text(agent), number(cost));
  return bills.flatMap(({ lost }) => (isRecord(lost) ? [lost as unknown as InboxItem] : []));
}

/** Empty, or why an agent may not spend that many dollars now: the one answer for whatever costs the owner money. */
export function overBudget(id: string, dollars: number): string {
  rollMonth();
  // What runs now must not pass the monthly limit together either.
  return limitReached(S, id, reserved(), dollars);
}

/** Adds to the month and tells the meter. */
export function addToMonth(spent: Spent): void {
  rollMonth();
  addSpend(S, spent);
  save();
  changed('meter');
}

/** Adds what an agent's work cost to the month. */
export function countSpend(agent: string, cost: number, inTok = 0, outTok = 0): void {
  if (cost > 0 || inTok > 0 || outTok > 0) addToMonth({ agent, cost, inTok, outTok });
}

/** What files add to the price of a text by that agent; empty below a cent. */
export function priceOfFiles(id: string, files: readonly Attachment[]): string {
  const agent = S.team[id];
  const cost = agent && !agent.img && !agent.t3d ? filesCost(S.settings, files, provOf(id)) : 0;
  return cost < 0.01 ? '' : money(cost);
}

/** The line about money under an agent's role. */
export function costNote(id: string): string {
  return costNoteOf(S.settings, S.team[id]!, provOf(id), savedKeys);
}
