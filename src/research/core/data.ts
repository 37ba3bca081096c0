import { dataFile } from '../../base/core/data_file.js';
import { list } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { joinedCounts } from '../../base/core/spent.js';

/** Collects the dollars by month and the lookups by day from the saved fields. */
export const researchCounts = ({ month, spent, otherMonths, day, used, otherDays }: Fields) => ({
  months: [{ month, spent }, ...list(otherMonths)],
  days: [{ day, used }, ...list(otherDays)],
});

export const RESEARCH = dataFile({
  name: 'research.json',
  merged(next, here) {
    const [a, b] = [researchCounts(here), researchCounts(next)];
    const [month, ...otherMonths] = joinedCounts('month', a.months, b.months);
    const [day, ...otherDays] = joinedCounts('day', a.days, b.days);
    return { ...next, ...month, otherMonths, ...day, otherDays };
  },
});
