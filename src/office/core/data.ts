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
/** A copy of an earlier save. It is opened if state.json is damaged. */
export const OFFICE_BACKUP = dataFile({
  name: 'state.bak.json',
  group: 'office',
  largestMiB: LARGEST_MIB,
});

/**
 * The jobs in progress on this computer. They are kept outside the office, because sync and backups would bring
 * them to another computer, which would report them as lost.
 */
export const UNDER_WAY = dataFile({
  name: 'under_way.json',
  /** Keep the entries of both offices, because services may have charged for either. */
  merged: (next, here) => ({
    tasks: [...list(here.tasks), ...list(next.tasks)],
    bills: [...list(here.bills), ...list(next.bills)],
  }),
});
