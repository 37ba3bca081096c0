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

/**
 * At start: counts the costs that were open when the page last closed. Returns the Inbox items that tell the
 * owner about them.
 */
export function countBills(bills: readonly Fields[]): InboxItem[] {
  for (const { agent, cost } of bills) countSpend(text(agent), number(cost));
  return bills.flatMap(({ lost }) => (isRecord(lost) ? [lost as unknown as InboxItem] : []));
}

/**
 * Returns why an agent may not spend this many US dollars now, or '' if they may. Everything that costs the
 * owner money asks here first.
 */
export function overBudget(id: string, dollars: number): string {
  rollMonth();
  // Running jobs count with what they may still cost. Otherwise several together could pass the monthly limit.
  return limitReached(S, id, reserved(), dollars);
}

export function addToMonth(spent: Spent): void {
  rollMonth();
  addSpend(S, spent);
  save();
  changed('meter');
}

export function countSpend(agent: string, cost: number, inTok = 0, outTok = 0): void {
  if (cost > 0 || inTok > 0 || outTok > 0) addToMonth({ agent, cost, inTok, outTok });
}

/** How much these attachments add to the price of a text by this agent, such as "$0.04". Empty below one cent. */
export function priceOfFiles(id: string, files: readonly Attachment[]): string {
  const agent = S.team[id];
  const cost = agent && !agent.img && !agent.t3d ? filesCost(S.settings, files, provOf(id)) : 0;
  return cost < 0.01 ? '' : money(cost);
}

/** The line under an agent's role that says what a job usually costs. */
export function costNote(id: string): string {
  return costNoteOf(S.settings, S.team[id]!, provOf(id), savedKeys);
}
