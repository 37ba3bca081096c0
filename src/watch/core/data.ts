import { dataFile, record } from '../../base/core/data_file.js';
import { fields } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import { higherOf } from '../../base/core/spent.js';

export const WATCH = dataFile({
  name: 'watch.json',
  damaged: 'Print watch settings',
  accepts: record([], ['settings', 'spend', 'day', 'feedback']),
  largestMiB: 1,
  merged: (next, here) => ({
    ...next,
    spend: higherOf('month', fields(here.spend), fields(next.spend)),
    day: higherOf('date', fields(here.day), fields(next.day)),
  }),
});

export const WATCH_HISTORY = dataFile({
  name: 'watch_history.json',
  accepts: record(
    [],
    [],
    ({ items }) => Array.isArray(items) && items.length <= 1000 && items.every(isRecord),
  ),
  largestMiB: 8,
});
