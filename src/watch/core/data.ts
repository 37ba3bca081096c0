import { dataFile, record } from '../../base/core/data_file.js';
import { fields, list } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { joinedCounts } from '../../base/core/spent.js';

export const watchCounts = (saved: Fields) => ({
  months: [saved.spend, ...list(saved.otherMonths)].map(fields),
  days: [saved.day, ...list(saved.otherDays)].map(fields),
});

export const WATCH = dataFile({
  name: 'watch.json',
  damaged: 'Print watch settings',
  backup: false,
  accepts: record([], ['settings', 'spend', 'day', 'feedback']),
  largestMiB: 1,
  merged(next, here) {
    const [a, b] = [watchCounts(here), watchCounts(next)];
    const [spend, ...otherMonths] = joinedCounts('month', a.months, b.months);
    const [day, ...otherDays] = joinedCounts('date', a.days, b.days);
    return { ...next, spend, otherMonths, day, otherDays };
  },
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
