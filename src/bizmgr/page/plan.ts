import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import type { RunningJob } from '../../office/core/job.js';
import { plainText } from '../../office/core/md.js';
import type { ResearchSource } from '../../office/core/state.js';
import { askAgent, neighbours, type ManagerEnd } from '../../office/page/api.js';
import { loadCatalogue } from '../../parts/page/api.js';
import type { PersonalizeCalls } from '../../personalize/core/channels.js';
import { doubtsOf } from '../../personalize/core/doubts.js';
import type { OrderRow } from '../../personalize/core/order_row.js';
import type { LookupFailure, ResearchCalls } from '../../research/core/channels.js';
import { matchDesigns, trendQuestions, trendShort } from '../core/designs.js';
import { capLeft, typesFor } from '../core/jobs.js';
import {
  jobKey,
  localPlan,
  parsePlan,
  planPrompt,
  withOrders,
  type CodeRow,
  type Plan,
} from '../core/plan.js';
import { planText, type BizPlan } from '../core/plan_item.js';
import { doneSince } from '../core/settings.js';
import type { TodayOrder } from '../core/shop_data.js';
import { back, type Manager } from './manager.js';

export const ORDER_RE = /^QX\d-[a-z0-9]{4}-[\w.-]{1,200}$/i;

const MOST_CODES = 40;
const MOST_NOTES = 5;
const OWN_PLAN = 'This plan uses your orders and stock only.';

export async function decode(code: string): Promise<OrderRow | undefined> {
  const answer = await attempt(calls<PersonalizeCalls>('personalize').decode(code));
  return answer.ok ? answer.rows[0] : undefined;
}

/** The orders' codes as what to make: one row for each code of each order, however it was typed. */
async function decodeOrders(orders: readonly TodayOrder[]): Promise<CodeRow[]> {
  const codes = orders.flatMap(({ id, codes }) => codes.map((code) => ({ id, code })));
  const rows: CodeRow[] = [];
  for (const { id, code } of codes.filter(({ code }) => ORDER_RE.test(code)).slice(0, MOST_CODES)) {
    const row = await decode(code);
    if (row?.ok) rows.push({ ...row, code, orderId: id, doubts: doubtsOf(row) });
  }
  return rows;
}

/** A web answer's sentences, without the signs of its headings and lists. */
const withoutMarks = (text = ''): string =>
  plainText(text)
    .split('\n')
    .map((line) => line.replace(/^(?:\d{1,2}[.)]|[-*•])\s+/, ''))
    .map((line) => (/[.!?:]$/.test(line) ? line : `${line}.`))
    .join(' ');

interface Trend {
  brief: string;
  text: string;
  sources: ResearchSource[];
}

/** The morning plan, or one for what the owner asked. It comes in any case: without the AI from the shop's numbers. */
export async function doPlan(m: Manager, id: string, job: RunningJob): Promise<ManagerEnd> {
  const { office } = m;
  const jobId = job.aiId!;
  const request = job.biz === 'plan' ? '' : job.task.slice(0, 1500);
  const notes: string[] = [];
  let cost = 0;

  const today = await attempt(back.today());
  const { orders, count, lowStock, money } = today.ok
    ? today
    : { orders: [], count: 0, lowStock: [], money: false };
  const rows = m.prints ? await decodeOrders(orders) : [];
  const ready = new Set(rows.map(({ orderId }) => orderId));

  let trend: Trend | null = null;
  const rsOff = !m.looksUp;
  if (!rsOff) {
    const questions = trendQuestions(office.S.settings.biz);
    const found = await calls<ResearchCalls>('research')
      .lookup({ questions, ...m.lookupFor(id, jobId) })
      .catch((): LookupFailure => ({ ok: false, reason: 'failed', cost: 0 }));
    neighbours.research?.count(found, id);
    cost += found.cost;
    if (found.ok)
      trend = {
        brief: found.brief,
        text: trendShort(withoutMarks(found.answers[0]?.text)),
        sources: found.sources.slice(0, 8),
      };
    else if (found.error && !found.stopped) notes.push(`What's trending wasn't checked: ${found.error}`);
    if (!found.ok && found.stopped) return { stopped: true };
  }

  const catalogue = m.prints ? await loadCatalogue().catch(() => null) : null;
  const designs = catalogue?.parts.filter(({ kind }) => kind === 'design') ?? [];
  const { left } = capLeft(m.settings);
  const types = typesFor(office.S.settings.biz.type);
  const done = doneSince(m.settings, 14);
  const prompt = planPrompt({
    date: new Date().toDateString(),
    request,
    orders: orders.map((order) => ({ ...order, ready: ready.has(order.id) })),
    lowStock,
    recent: done.map(({ title }) => title).toReversed(),
    designs: matchDesigns(`${request} ${trend?.text ?? ''}`.slice(0, 2000), catalogue, 10),
    trending: trend?.brief,
    types,
    left,
  });

  if (job.stopAsked) return { stopped: true };
  const rules = prompt.system + (trend ? (neighbours.research?.RS_SYS ?? '') : '');
  const answer = await askAgent(office, id, { jobId, rules, task: prompt.task });
  cost += answer.cost;
  if (!answer.ok && answer.stopped) return { stopped: true };

  let plan: Plan | null = null;
  if (!answer.ok) notes.push(`${answer.error} ${OWN_PLAN}`);
  else {
    const ids = new Set(designs.map((design) => design.id));
    const read = parsePlan(answer.text, { types, designs: ids, max: left });
    if (!read.ok) notes.push(`${read.error} ${OWN_PLAN}`);
    else if (await namesBuyer(read.plan, prompt.system, designs))
      notes.push(`The AI's plan named a buyer, so it wasn't used. ${OWN_PLAN}`);
    else {
      plan = read.plan;
      notes.push(...read.fixes);
    }
  }

  const known = new Set(done.map(({ job }) => job));
  const fresh = ({ jobs, summary }: Plan): Plan => ({
    summary,
    // What the owner asks for now may well be something done before.
    jobs: request ? jobs : jobs.filter((one) => !known.has(jobKey(one))),
  });
  const { summary, jobs } = plan
    ? withOrders(fresh(plan), rows, left)
    : withOrders(fresh(localPlan({ lowStock, orders: count })), rows, left);
  if (today.ok && today.warn) notes.push(today.warn);

  const biz: BizPlan = {
    type: 'plan',
    summary,
    jobs: jobs.map((one) => ({ ...one, state: 'todo' })),
    money,
    orders: { n: count, ready: ready.size },
    low: lowStock.slice(0, 8),
    trend: trend?.text ? { text: trend.text, sources: trend.sources } : null,
    rsOff,
    notes: notes.slice(0, MOST_NOTES),
  };
  const task = request ? `Plan: ${request}` : 'Morning plan';
  return {
    items: [
      m.result(id, task, {
        kind: 'biz',
        cost,
        biz: { ...biz },
        text: planText(task, biz),
        ...(trend?.sources.length && { sources: trend.sources, checked: true }),
      }),
    ],
  };
}

/**
 * The AI never hears of buyers, so a name in its plan came in some way that nobody thought of. Names such as Rose or
 * Mark are words too: what the Library and our own rules say counts as a word.
 */
async function namesBuyer(
  plan: Plan,
  rules: string,
  designs: readonly { name: string; blurb?: string }[],
): Promise<boolean> {
  const split = /[^\p{L}]+/u;
  const words = new Set(
    [rules, ...designs.map(({ name, blurb }) => `${name} ${blurb ?? ''}`)]
      .join(' ')
      .toLowerCase()
      .split(split),
  );
  const said = plan.jobs.flatMap(({ title, why, product, task }) => [title, why, product, task ?? '']);
  const text = [plan.summary, ...said]
    .join(' . ')
    .replace(/\p{Lu}\p{L}*/gu, (word) => (words.has(word.toLowerCase()) ? word.toLowerCase() : word));
  const answer = await attempt(back.named(text));
  return answer.ok && answer.named;
}
