import { uid } from '../../../base/core/uid.js';
import { kindOf } from '../../core/job.js';
import { whenText } from '../../core/schedule.js';
import type { Schedule } from '../../core/state.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { S, save } from '../state/office.js';
import { syncView } from './sync_view.js';

export function makeSchedule(what: Pick<Schedule, 'agent' | 'task' | 'freq' | 'time' | 'dow'>): void {
  const schedule: Schedule = {
    ...what,
    kind: kindOf({}, S.team[what.agent]),
    uid: uid(),
    time: what.time || '09:00',
    created: Date.now(),
    lastRun: 0,
    ...(syncView.on && syncView.host && { host: syncView.host }),
  };
  S.schedules.push(schedule);
  save();
  changed('schedules');
  office.note(`Scheduled for ${S.team[what.agent]?.name}: ${whenText(schedule)}.`);
}
