import { sysText } from '../../base/core/system_words.js';
import { $, fill, h } from '../../base/page/dom.js';
import { shortDate } from '../../base/core/dates.js';
import { button, field, say } from '../../base/page/kit/controls.js';
import { DAYS, justRan, oneOf, otherHost, whenText, type SyncView } from '../../office/core/schedule.js';
import { typeOf } from '../../office/core/templates/index.js';
import {
  isReport,
  REPORT_UID,
  reportExtra,
  reportLabel,
  reportTask,
  topicsFor,
  type WeeklyReport,
} from '../core/report.js';
import { isOn } from '../core/wants.js';
import type { Live } from './live.js';

/**
 * Fills the weekly report's card on the Schedule tab: with the report that is on, or with the form that turns it on.
 * Returns the function that redraws it.
 */
export function reportPart(live: Live): (sync: SyncView) => void {
  const { office } = live;
  const card = $('#rsWeekly');
  const line = h('p.message', { role: 'status' });

  const about = h('p.hint');
  const topic = h('select', { onchange: () => chooseTopic(true) });
  const customTopic = h('input.input', {
    maxlength: 120,
    placeholder: 'Your topic, like "new tax rules"',
    'aria-label': 'Your topic',
  });
  const day = h(
    'select',
    DAYS.map((name, i) => h('option', { value: i }, name)),
  );
  const time = h('input', { type: 'time', value: '09:00' });
  const agent = h('select');
  const save = h('button.btn', { type: 'submit' }, 'Turn on');
  const form = h(
    'form.stack',
    {
      onsubmit: (event) => {
        event.preventDefault();
        turnOn();
      },
    },
    about,
    field('Topic', topic),
    customTopic,
    h('div.rs-when', field('Every week on', day), field('At', time)),
    field('Agent', agent),
    h('div.row', save),
  );
  // Collapsed if there are schedules, because it would push them out of sight.
  const setUp = h(
    'details.fold',
    { open: office.S.schedules.length === 0 },
    h('summary', h('h3', 'Weekly research report')),
    form,
  );
  const running = h('div.stack');
  card.classList.add('card', 'stack');
  card.append(running, setUp, line);
  day.value = '1';

  const { S } = office;
  const schedules = oneOf(REPORT_UID, S.schedules, isReport);
  if (schedules !== S.schedules) {
    S.schedules = schedules;
    office.save();
  }

  /** While the owner changes the report: the computer that runs it. */
  let host: string | undefined;

  const report = () => office.S.schedules.find(isReport);
  const settingsLink = () =>
    h(
      'button.link',
      { type: 'button', onclick: () => void office.openSettings({ section: 'research' }) },
      'Open Live Research settings',
    );

  function render(sync: SyncView): void {
    const on = report();
    running.hidden = !on;
    setUp.hidden = on !== undefined;
    if (on) renderRunning(on, otherHost(on, sync) ? sync.host : '');
    else renderForm();
  }

  /** `here` is this computer's id if the report runs on another one, and otherwise empty. */
  function renderRunning(on: WeeklyReport, here: string): void {
    const name = office.S.team[on.agent]?.name ?? 'An agent';
    const label = `"${reportLabel(on.research)}"`;
    const when = `On: ${whenText(on)}${on.paused ? ' (paused)' : ''}${on.restored ? ' (waiting)' : ''}${here && ' · runs on your other computer'}. `;
    fill(
      running,
      h('h3', 'Weekly research report'),
      live.available
        ? h('p', `${when}${name} looks up ${label} and puts a report with sources in your Inbox.`)
        : h(
            'p',
            `${when}${name} writes a report on ${label} in your Inbox. Live Research is off, so it can't look anything up or show sources. `,
            settingsLink(),
          ),
      h('p.hint', on.lastRun ? `Last run ${shortDate(on.lastRun)}` : "Hasn't run yet"),
      h(
        'div.row',
        button('Run now', () => runNow(on), 'small'),
        here !== '' && button(sysText`Run on this PC`, () => runHere(on, here), 'small'),
        button('Change', () => change(on), 'small'),
        button('Turn off', () => remove(on), 'small quiet'),
      ),
    );
  }

  /** Draws the form. Keeps what the owner has already chosen in it. */
  function renderForm(): void {
    fill(
      about,
      'Once a week an agent looks up the latest on a topic and puts a short report in your Inbox',
      live.available ? ', with sources' : [' (with sources once Live Research is on: ', settingsLink(), ')'],
      '. Off until you turn it on. Counts toward your monthly limit.',
    );
    const { IDS } = office;
    const before = topic.value;
    const topics = topicsFor(typeOf(S.settings.biz));
    fill(
      topic,
      topics.map(({ key, label }) => h('option', { value: key }, label)),
    );
    topic.value = (topics.find(({ key }) => key === before) ?? topics[0]!).key;
    chooseTopic();
    const able = IDS.filter((id) => {
      const { t3d, img, biz } = S.team[id] ?? { t3d: true };
      return !t3d && !img && !biz;
    });
    const chosen = able.includes(agent.value)
      ? agent.value
      : (able.find((id) => /research/i.test(S.team[id]!.role)) ??
        able.find((id) => isOn(S.team[id]!)) ??
        able[0]);
    fill(
      agent,
      able.map((id) => h('option', { value: id }, S.team[id]!.name)),
    );
    agent.value = chosen ?? '';
  }

  function chooseTopic(focus = false): void {
    customTopic.hidden = topic.value !== 'custom';
    if (focus && !customTopic.hidden) customTopic.focus();
  }

  function turnOn(): void {
    const custom = customTopic.value.trim();
    if (topic.value === 'custom' && custom.length < 3) {
      say(line, 'Type your topic first.', 'bad');
      customTopic.focus();
      return;
    }
    const research = {
      kind: 'weekly' as const,
      topic: topic.value,
      ...(topic.value === 'custom' && { custom }),
    };
    S.schedules = S.schedules.filter((schedule) => !isReport(schedule));
    S.schedules.push({
      uid: REPORT_UID,
      agent: agent.value,
      task: reportTask(research),
      freq: 'weekly',
      time: time.value || '09:00',
      dow: day.value,
      created: Date.now(),
      lastRun: 0,
      host,
      research,
    });
    void live.findBest();
    saved();
    say(
      line,
      live.available
        ? 'Weekly research report is on.'
        : 'Weekly research report is on. Turn on Live Research in Settings so it can look things up and show sources.',
      'good',
    );
  }

  function remove(on: WeeklyReport): void {
    office.S.schedules = office.S.schedules.filter(({ uid: id }) => id !== on.uid);
    host = undefined;
    say(line);
    save.textContent = 'Turn on';
    saved();
  }

  function runHere(on: WeeklyReport, here: string): void {
    on.host = here;
    saved();
  }

  /** Opens the form with the report's settings. The report is off until the owner saves them. */
  function change(on: WeeklyReport): void {
    remove(on);
    ({ host } = on);
    topic.value = on.research.topic;
    if (!topic.value) topic.value = topic.options[0]!.value;
    customTopic.value = on.research.custom ?? '';
    day.value = on.dow || '1';
    time.value = on.time || '09:00';
    if ([...agent.options].some(({ value }) => value === on.agent)) agent.value = on.agent;
    save.textContent = 'Save';
    chooseTopic();
    setUp.open = true;
    topic.focus();
  }

  function runNow(on: WeeklyReport): void {
    if (justRan(on)) return;
    const extra = reportExtra(on, office.S.settings.biz, live.best);
    const problem = office.whyNotWork(on.agent, on.task, [], extra);
    say(line, problem, problem && 'bad');
    if (problem) return;
    const answer = office.assign(on.agent, on.task, [], extra);
    if (answer === 'gone') return;
    on.lastRun = Date.now();
    saved();
    const name = office.S.team[on.agent]?.name ?? 'An agent';
    say(
      line,
      answer === 'queued'
        ? `${name} is busy. It's next in their queue.`
        : `${name} is on it. The report lands in your Inbox.`,
    );
  }

  function saved(): void {
    office.save();
    office.changed('schedules');
  }

  return render;
}
