import { fields, list } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { higherUsage } from './spend.js';
import type { OfficeState } from './state.js';

/**
 * A backup's office as it takes this one's place. The file may be anybody's, so what holds back spending stays this
 * computer's, and no schedule of it runs before the owner has said yes. The 7-day check-in stays as well.
 */
export function restoredOffice(backup: Fields, now: OfficeState): Fields {
  const { budget, rates, model } = now.settings;
  return {
    ...backup,
    settings: { ...fields(backup.settings), budget, rates, model },
    team: isRecord(backup.team) ? limited(backup.team, now.team) : backup.team,
    schedules: list(backup.schedules)
      .filter(isRecord)
      .map((schedule) => ({ ...schedule, restored: true })),
    stats: { ...fields(backup.stats), first: now.stats.first },
    review: now.review,
    settled: now.settled,
    usage: higherUsage(now.usage, backup.usage),
  };
}

function limited(team: Fields, now: OfficeState['team']): Fields {
  return Object.fromEntries(
    Object.entries(team).map(([id, agent]) => {
      const budget = now[id]?.budget;
      return [id, isRecord(agent) && budget ? { ...agent, budget } : agent];
    }),
  );
}
