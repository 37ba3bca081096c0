import { attempt } from '../../base/page/attempt.js';
import { el, markup, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import type { InboxItem } from '../../office/core/state.js';
import { neighbours } from '../../office/page/api.js';
import { ABOUT_A_CENT } from '../../research/core/price.js';
import { capLeft, isType, TYPES } from '../core/jobs.js';
import { trendShort } from '../core/trends.js';
import { leftText, type BizPlan, type PlannedJob } from '../core/plan_item.js';
import { askedAgent, doIt, estimateOf, standing } from './do_it.js';
import type { Manager } from './manager.js';

/** Shows a plan in the Inbox: its summary, three tiles about the shop, and the jobs. */
export function planBody(m: Manager, item: InboxItem, plan: BizPlan): Drawn {
  const { cap, left } = capLeft(m.settings);
  const jobs = plan.jobs.filter((job) => isType(job?.type));
  const next = jobs.find((job) => standing(m, job, item) === 'open');
  return el(
    'div.plan',
    plan.summary && el(plan.isAnswer ? 'p.plan-answer' : 'p.plan-summary', plan.summary),
    plan.isAnswer ? plan.trend && markup(neighbours.research?.chipsHtml(plan.trend)) : tiles(plan),
    (jobs.length > 0 || !plan.isAnswer) &&
      el(
        'div',
        el('h3', plan.isAnswer ? 'What I can do' : "Today's jobs"),
        el('p.hint', `${left} of ${cap} left today · nothing is posted until you do it yourself`),
      ),
    jobs.length > 0
      ? el(
          'ul.plan-jobs',
          jobs.map((job) => row(m, item, job, job === next)),
        )
      : !plan.isAnswer && el('p', 'Nothing urgent today.'),
    plan.notes.length > 0 &&
      el(
        'ul.plan-notes.hint',
        plan.notes.map((note) => el('li', note)),
      ),
  );
}

function tiles({ money, orders, low, trend, rsOff }: BizPlan): Drawn {
  const noTrend = rsOff
    ? `Turn on Live Research (Settings) to check what's selling on the web, ${ABOUT_A_CENT} a day.`
    : 'Not checked today.';
  return el(
    'div.plan-tiles',
    el(
      'div',
      el('h4', 'New orders'),
      money
        ? [
            el('strong.plan-count', orders.n),
            el(
              'small',
              { class: orders.ready ? 'good' : '' },
              orders.ready ? `${orders.ready} ready to make` : 'none with a code',
            ),
          ]
        : el('small', 'Add your orders in Tools › My shop to see them here.'),
    ),
    el(
      'div',
      el('h4', 'Low stock'),
      low.length > 0
        ? el(
            'ul',
            low
              .slice(0, 4)
              .map((line) =>
                el('li', el('b', { title: line.name }, line.name), el('span.num', leftText(line))),
              ),
          )
        : el('small', money ? 'Nothing low.' : 'From Tools › My shop.'),
    ),
    el(
      'div.whole',
      el('h4', "What's trending"),
      el('small', trend ? trendShort(trend.text) : noTrend),
      trend && markup(neighbours.research?.chipsHtml(trend)),
    ),
  );
}

function row(m: Manager, item: InboxItem, job: PlannedJob, isNext: boolean): Drawn {
  const free = job.type === 'order_file';
  const price = free ? 'free' : estimateOf(m, job).text.replace(/^about /, '~');
  const now = standing(m, job, item);
  return el(
    'li',
    { key: job.id, class: now === 'done' ? 'done' : '' },
    el(
      'div.grow',
      el('p.plan-kind', el('b', TYPES[job.type].label), ' ', el('span', price)),
      el('p.plan-title', job.title),
      job.why && el('p.plan-why', job.why),
      job.type === 'ask_agent' && job.task && el('p.plan-why', `Asks ${askedAgent(m, job)}: "${job.task}"`),
      now === 'open' && job.error && el('p.message.bad', job.error),
    ),
    now === 'open' ? start(m, item, job, price, isNext) : state(m, job, now),
  );
}

function state(m: Manager, job: PlannedJob, now: 'running' | 'sent' | 'done'): Drawn {
  if (now === 'running') return el('span.hint.spinner', { key: 'runs' }, 'Working on it…');
  if (now === 'sent')
    return el(
      'span.plan-sent',
      { key: 'sent', title: 'The result lands in your Inbox' },
      `Sent to ${job.to || 'a teammate'}`,
    );
  return el(
    'div.plan-done',
    { key: 'done' },
    el('span.tag.good', 'Done'),
    job.file?.stl && press('Show file', () => showFile(m, job), 'small quiet'),
  );
}

function start(m: Manager, item: InboxItem, job: PlannedJob, price: string, isNext: boolean): Drawn {
  const label = job.state === 'error' ? 'Try again' : 'Do it';
  return press(label, () => doIt(m, job, item), isNext ? 'primary' : '', {
    key: 'do',
    title:
      price === 'free'
        ? 'Free. Nothing is posted.'
        : `Costs ${price.replace('~', 'about ')}. Nothing is posted.`,
    'aria-label': `${label}: ${job.title}`,
  });
}

async function showFile({ office }: Manager, { file }: PlannedJob): Promise<void> {
  const shown = await attempt(plm.studio.file(file?.stl ?? '', 'folder'));
  if (!shown.ok && shown.error) office.note(shown.error, true);
}
