import { sysText } from '../../../base/core/system_words.js';
import './schedule.css';
import { $, h } from '../../../base/page/dom.js';
import { draw, el, type Drawn } from '../../../base/page/draw.js';
import { shortDate } from '../../../base/core/dates.js';
import { press } from '../../../base/page/kit/drawn.js';
import { otherHost, whenText } from '../../core/schedule.js';
import type { Schedule } from '../../core/state.js';
import { whenChanged } from '../events.js';
import { neighbours } from '../neighbours.js';
import { pic } from '../room/agents.js';
import { S, save } from '../state/office.js';
import { runNow } from './check.js';
import { restoredQuestion } from './restored.js';
import { syncView } from './sync_view.js';

const question = h('div');
const list = h('ul.stack.schedule-list');
const empty = h('p.empty');
/** Live Research draws the weekly report here. */
const weekly = h('div#rsWeekly');

/** The weekly report has a card of its own. */
const isListed = (schedule: Schedule) => schedule.research?.kind !== 'weekly';

export function renderSchedules(): void {
  const listed = S.schedules.filter(isListed);
  draw(question, restoredQuestion());
  draw(list, listed.map(item));
  list.hidden = listed.length === 0;
  empty.hidden = !list.hidden;
  empty.textContent = `No ${S.schedules.length ? 'other ' : ''}scheduled jobs yet. On the Assign tab, choose "Every day", "Weekdays" or "Every week" before sending a task.`;
  neighbours.research?.renderReport(syncView);
}

function item(schedule: Schedule): Drawn {
  const { agent, paused, restored, task, lastRun } = schedule;
  const elsewhere = otherHost(schedule, syncView);
  const when =
    whenText(schedule) +
    (paused ? ' · paused' : '') +
    (restored ? ' · waiting' : '') +
    (elsewhere ? ' · runs on your other computer' : '');
  const known = S.team[agent];
  return el(
    'li.card.schedule-item',
    { key: schedule.uid, class: paused ? 'paused' : '' },
    el('img.portrait', { src: known && pic(agent), alt: '' }),
    el(
      'div.grow',
      el('h4.clip', known?.name ?? "An agent who isn't in your office"),
      el('p.schedule-when', when),
      el('p.schedule-task', task.slice(0, 220)),
      el('p.hint', lastRun ? `Last run ${shortDate(lastRun)}` : "Hasn't run yet"),
      el(
        'div.row',
        press('Run now', () => runNow(schedule), 'small'),
        press(paused ? 'Resume' : 'Pause', () => change(() => (schedule.paused = !paused)), 'small'),
        elsewhere &&
          press(sysText`Run on this PC`, () => change(() => (schedule.host = syncView.host)), 'small'),
        press('Delete', () => change(() => remove(schedule)), 'quiet small remove'),
      ),
    ),
  );
}

function change(what: () => void): void {
  what();
  save();
  renderSchedules();
}

function remove({ uid }: Schedule): void {
  S.schedules = S.schedules.filter((other) => other.uid !== uid);
  // Move the focus away from the button. Otherwise holding Enter would delete the next schedule too.
  $('#tabs [aria-selected="true"]').focus();
}

whenChanged('schedules', renderSchedules);
whenChanged('team', renderSchedules);
$('#tab-schedule').append(
  h(
    'div.stack',
    h(
      'p.hint',
      sysText`Scheduled jobs run while Pelmora is open or in the system tray. If the PC was off at the scheduled time, the job runs the next time the app starts that day.`,
    ),
    question,
    weekly,
    list,
    empty,
  ),
);
