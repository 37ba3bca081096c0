import { dataFile, some } from '../../base/core/data_file.js';
import { fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { customized } from './customized.js';
import { LISTS } from './lists.js';
import { loadRepair } from './repair.js';
import { restoredOffice } from './restored.js';
import { joinedMonths } from './spend.js';

const LARGEST_MIB = 300;

function holds(office: Fields): string[] {
  const { type: _, ...written } = fields(fields(office.settings).biz);
  return [
    ...Object.entries(LISTS).map(([name, { one }]) => some(office[name], one)),
    Object.values(written).some((line) => text(line).trim()) ? 'the business details' : '',
    customized(office) ? 'the changes to the team' : '',
  ];
}

export const OFFICE = dataFile({
  name: 'state.json',
  backup: 'state',
  sync: 'office',
  group: 'office',
  largestMiB: LARGEST_MIB,
  holds,
  merged(next, here, origin) {
    const now = loadRepair(here, Date.now());
    return origin === 'backup'
      ? restoredOffice(next, now)
      : { ...next, ...joinedMonths(now, next), settled: [...now.settled, ...list(next.settled)] };
  },
});
/** An earlier save of it, opened when that is damaged. */
export const OFFICE_BACKUP = dataFile({
  name: 'state.bak.json',
  group: 'office',
  largestMiB: LARGEST_MIB,
});

/** Not part of the office: another computer or a restored backup mustn't take this one's work for its own. */
export const UNDER_WAY = dataFile({
  name: 'under_way.json',
  /** Both offices' work may have been billed. */
  merged: (next, here) => ({
    tasks: [...list(here.tasks), ...list(next.tasks)],
    bills: [...list(here.bills), ...list(next.bills)],
  }),
});
