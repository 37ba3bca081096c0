import { fields, list } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { managerSettingsThat } from '../../bizmgr/core/settings.js';
import { termsThatAre } from './defaults.js';
import { joinedMonths } from './spend.js';
import type { OfficeState } from './state.js';
import { settingsThatAre } from './whose_settings.js';

/**
 * Returns the office that replaces this one (`now`) when a backup is restored. The file may come from anybody.
 * So this computer keeps its spending limits and its choice about usage counts, and no restored schedule runs
 * before the owner agrees. It also keeps its AI services, because their keys are stored here, and the date of
 * the 7-day check-in.
 */
export function restoredOffice(backup: Fields, now: OfficeState): Fields {
  const { provider, setupDone } = now.settings;
  const kept = Object.fromEntries(settingsThatAre('computer').map((name) => [name, now.settings[name]]));
  return {
    ...backup,
    settings: { ...fields(backup.settings), ...kept, ...(setupDone && { provider }) },
    team: isRecord(backup.team) ? withLimitsOf(backup.team, now) : backup.team,
    ...(now.biz?.on === true && { biz: { ...fields(backup.biz), ...managerLimits(now.biz) } }),
    schedules: list(backup.schedules)
      .filter(isRecord)
      .map((schedule) => ({ ...schedule, restored: true })),
    stats: { ...fields(backup.stats), first: now.stats.first },
    review: now.review,
    settled: now.settled,
    ...joinedMonths(now, backup),
  };
}

const managerLimits = (here: Fields) =>
  Object.fromEntries(managerSettingsThat('stay').map((name) => [name, here[name]]));

function withLimitsOf(team: Fields, now: OfficeState): Fields {
  return Object.fromEntries(
    Object.entries(team).map(([id, agent]) => {
      const mine = now.team[id];
      if (!isRecord(agent) || !mine) return [id, agent];
      const { budget, provider, ...others } = termsThatAre(mine, 'computer');
      const kept = { ...others, ...(budget && { budget }), ...(now.settings.setupDone && { provider }) };
      return [id, { ...agent, ...kept }];
    }),
  );
}
