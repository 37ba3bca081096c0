import { fields, list } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { managerSettingsThat } from '../../bizmgr/core/settings.js';
import { termsOf } from './defaults.js';
import { joinedMonths } from './spend.js';
import type { OfficeState } from './state.js';
import { settingsThatAre } from './whose_settings.js';

/**
 * A backup's office as it takes this one's place. The file may be anybody's, so what holds back spending stays this
 * computer's, as does the choice about usage counts, and no schedule of it runs before the owner has said yes. The AI
 * services stay those whose keys are here, and so does the 7-day check-in.
 */
export function restoredOffice(backup: Fields, now: OfficeState): Fields {
  const { provider, setupDone } = now.settings;
  const kept = Object.fromEntries(settingsThatAre('computer').map((name) => [name, now.settings[name]]));
  return {
    ...backup,
    settings: { ...fields(backup.settings), ...kept, ...(setupDone && { provider }) },
    team: isRecord(backup.team) ? limited(backup.team, now) : backup.team,
    ...(now.biz?.on === true && { biz: { ...fields(backup.biz), ...managersLimit(now.biz) } }),
    schedules: list(backup.schedules)
      .filter(isRecord)
      .map((schedule) => ({ ...schedule, restored: true })),
    stats: { ...fields(backup.stats), first: now.stats.first },
    review: now.review,
    settled: now.settled,
    ...joinedMonths(now, backup),
  };
}

const managersLimit = (here: Fields) =>
  Object.fromEntries(managerSettingsThat('stay').map((name) => [name, here[name]]));

function limited(team: Fields, now: OfficeState): Fields {
  return Object.fromEntries(
    Object.entries(team).map(([id, agent]) => {
      const mine = now.team[id];
      if (!isRecord(agent) || !mine) return [id, agent];
      const { provider, ...limits } = termsOf(mine);
      const set = Object.fromEntries(Object.entries(limits).filter(([, limit]) => limit));
      return [id, { ...agent, ...set, ...(now.settings.setupDone && { provider }) }];
    }),
  );
}
