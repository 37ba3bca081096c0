import { longDate } from '../../../base/core/dates.js';
import { forYou, inTags } from '../../core/for_you.js';
import type { JobExtra } from '../../core/job.js';
import { isDue, runsByItself, justRan, noteClock, noteRun, otherHost } from '../../core/schedule.js';
import type { Schedule } from '../../core/state.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { neighbours } from '../neighbours.js';
import { give } from '../runner/give.js';
import { S, save, saving } from '../state/office.js';
import { syncView } from './sync_view.js';

/** What a schedule's task needs beside its title. */
export const extras = (schedule: Schedule): JobExtra => ({
  kind: schedule.kind,
  ...(neighbours.manager?.sched(schedule) ?? neighbours.research?.schedExtra(schedule) ?? again(schedule)),
});

const LAST_RESULTS = 3;

/** Asked the same thing again, an agent writes the same thing again: it gets to see its last results. */
function again({ agent, task }: Schedule): JobExtra {
  const last = S.inbox
    .filter((item) => item.id === agent && item.task === task && !item.error && !item.kind)
    .slice(0, LAST_RESULTS)
    .map(({ at, text }) => {
      const { work, isMarked } = forYou(text);
      const start = work.slice(0, 700);
      return `[${longDate(at)}]\n${isMarked ? inTags(start) : start}`;
    });
  if (!last.length) return {};
  return {
    prompt: [
      task,
      'You do this task regularly. Your last results, newest first:',
      ...last,
      'Do it anew now. A post, an idea or a letter gets another subject, another first line and other examples than these.',
    ].join('\n\n'),
  };
}

/** Starts what is due. Called when the page has started, and then every 30 seconds. */
export function checkSchedules(): void {
  const now = new Date();
  for (const schedule of S.schedules) {
    if (!runsByItself(schedule)) continue;
    if (syncView.on && syncView.host && !schedule.host) {
      // Until the other computer's schedules are here, it may have claimed this one already.
      if (!syncView.settled) continue;
      schedule.host = syncView.host;
      save();
    }
    if (otherHost(schedule, syncView)) continue;
    if (noteClock(schedule, now)) save();
    if (!isDue(schedule, now)) continue;
    schedule.lastRun = Date.now();
    noteRun(schedule, now);
    save();
    office.assign(schedule.agent, schedule.task, [], extras(schedule));
    // Known only by a later save, it would run again after a crash.
    void saving.flushSave();
    changed('schedules');
  }
}

/** Starts a schedule's task by hand, with the answer in the message line. */
export function runNow(schedule: Schedule): void {
  if (justRan(schedule)) return;
  const begun = give(schedule.agent, schedule.task, [], extras(schedule));
  if (!begun.ok) return office.note(begun.error ?? '', true);
  schedule.lastRun = Date.now();
  save();
  changed('schedules');
}
