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

/** The job options for a schedule's task. */
export const extras = (schedule: Schedule): JobExtra => ({
  kind: schedule.kind,
  ...(neighbours.manager?.sched(schedule) ??
    neighbours.research?.schedExtra(schedule) ??
    withLastResults(schedule)),
});

const LAST_RESULTS = 3;

/** Adds the agent's last results to the prompt. Without them, an agent would write nearly the same text each time. */
function withLastResults({ agent, task }: Schedule): JobExtra {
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

/** Starts all schedules that are due. Called at page start and then every 30 seconds. */
export function checkSchedules(): void {
  const now = new Date();
  for (const schedule of S.schedules) {
    if (!runsByItself(schedule)) continue;
    if (syncView.on && syncView.host && !schedule.host) {
      // Wait for the first sync, because another computer may already run this schedule.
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
    // Save at once. If Pelmora crashed before the next save, the schedule would run a second time.
    void saving.flushSave();
    changed('schedules');
  }
}

/** Starts a schedule's task for the "Run now" button, and shows the outcome in the message line. */
export function runNow(schedule: Schedule): void {
  if (justRan(schedule)) return;
  const begun = give(schedule.agent, schedule.task, [], extras(schedule));
  if (!begun.ok) return office.note(begun.error ?? '', true);
  schedule.lastRun = Date.now();
  save();
  changed('schedules');
}
