import { statSync } from 'node:fs';
import type { ModuleContext } from '../../base/back/context.js';
import { monthKey } from '../../base/core/dates.js';
import { amount, fields, list, text } from '../../base/core/read.js';
import { countsAt } from '../../base/core/spent.js';
import { OFFICE } from '../core/data.js';

/** US dollars, all agents together. */
export interface OfficeMoney {
  /** The monthly limit. */
  budget: number;
  /** Spent in this local month, according to the page's last save. */
  spent: number;
}

/**
 * Reads the office's limit and spend for modules that spend the owner's money themselves. The state file can be
 * large, so it is read again only when it or the month has changed.
 */
export function officeMoney(
  { file, readJSON }: Pick<ModuleContext, 'file' | 'readJSON'>,
  now: () => number = Date.now,
): () => OfficeMoney {
  let readAs = '';
  let money: OfficeMoney;
  return () => {
    const month = monthKey(now());
    const changed = statSync(file(OFFICE.name), { throwIfNoEntry: false })?.mtimeMs ?? 0;
    const state = `${month} ${changed}`;
    if (state !== readAs) {
      const saved = readJSON<unknown>(OFFICE, null);
      const { settings, usage, otherMonths } = fields(saved);
      const { budget } = fields(settings);
      const months = [usage, ...list(otherMonths)].map(fields).map(({ month, cost }) => ({
        month: text(month),
        cost: amount(cost),
      }));
      money = {
        budget: amount(budget) || 20,
        spent: countsAt('month', month, months, { month, cost: 0 })[0].cost,
      };
      // If the file couldn't be read, perhaps because another program held it, the next call tries again.
      readAs = saved === null ? '' : state;
    }
    return money;
  };
}
