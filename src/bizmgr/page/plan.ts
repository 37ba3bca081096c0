import { stem } from '../../base/core/find.js';
import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import { keep, kept } from '../../base/page/kept.js';
import type { ResearchSource, RunningJob } from '../../office/core/job.js';
import { plainText } from '../../office/core/md.js';
import { askAgent, neighbours, type ManagerEnd } from '../../office/page/api.js';
import { designsFor, wordsOf } from '../../parts/core/search.js';
import { loadCatalogue } from '../../parts/page/api.js';
import { doubtsOf } from '../../personalize/core/doubts.js';
import { askedFor } from '../../research/core/asked.js';
import type { ResearchCalls } from '../../research/core/channels.js';
import { asksOutside, isOwn } from '../../research/core/asks_outside.js';
import { ownersWords, questionsOf } from '../../research/core/wants.js';
import { NAMES_THAT_ARE_WORDS } from '../core/buyer_names.js';
import { capLeft, typesFor } from '../core/jobs.js';
import {
  jobKey,
  localPlan,
  LONGEST_REQUEST,
  parsePlan,
  planPrompt,
  roomFor,
  withOrders,
  type CodeRow,
  type Plan,
  type PlanJob,
} from '../core/plan.js';
import { planOf, planText, type BizPlan } from '../core/plan_item.js';
import type { TodayOrder } from '../core/shop_data.js';
import { bestSellers, hasNoOrders, shopFacts } from '../core/shop_facts.js';
import { trendQuestions, trendShort } from '../core/trends.js';
import { decode, ORDER_RE } from './codes.js';
import { standing, validJob } from './do_it.js';
import { back, type Manager } from './manager.js';

/** Matches questions about new products. For these, the web and the Library are searched. */
const ASKS_TRENDS =
  /\b(?:new|ideas?|trend\w*|season\w*|spring|summer|fall|autumn|winter|holidays?|christmas|easter|valentine\w*|halloween|gifts?|fair|market|competitors?)\b/i;
/** Matches questions about orders. For these, the plan offers to make print files. */
const ASKS_ORDERS = /\b(?:orders?|today|plan|print files?|to do)\b/i;
const MOST_CODES = 40;
const MOST_DESIGNS = 10;
const MOST_NOTES = 5;
const DAYS_LEFT = 4;
const OWN_PLAN = 'This plan uses your orders and stock only.';
const UNSURE = 'My shop has a question about this order. Look there before you print it.';
const NAMED = 'A suggestion that named a buyer was left out.';

/**
 * Decodes the orders' codes into one row for each code of each order. `unread` is the number of orders with a code
 * that can't be used.
 */
async function decodeOrders(orders: readonly TodayOrder[]): Promise<{ rows: CodeRow[]; unread: number }> {
  const codes = orders.flatMap(({ id, codes, unsure }) => codes.map((code) => ({ id, code, unsure })));
  const rows: CodeRow[] = [];
  const unread = new Set<string>();
  for (const { id, code, unsure } of codes.filter(({ code }) => ORDER_RE.test(code)).slice(0, MOST_CODES)) {
    const row = await decode(code);
    if (row?.ok)
      rows.push({ ...row, code, orderId: id, doubts: [...(unsure ? [UNSURE] : []), ...doubtsOf(row)] });
    else if (row) unread.add(id);
  }
  return { rows, unread: unread.size };
}

/** Removes the marks of headings and lists from a web answer, so that only sentences remain. */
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

/**
 * Makes the morning plan, or answers a question by the owner. If the AI fails, the morning plan is made from the
 * shop's numbers. A question returns the error instead, because those numbers wouldn't answer it.
 */
export async function doPlan(m: Manager, id: string, job: RunningJob): Promise<ManagerEnd> {
  const { office } = m;
  const jobId = job.aiId!;
  const typed = job.biz === 'plan' ? '' : job.task;
  const notes: string[] = [];
  if (typed.length > LONGEST_REQUEST)
    notes.push('Your text was too long: its end was left out. Ask about the rest by itself.');
  let cost = 0;

  const today = await attempt(back.today());
  const { orders, count, lowStock, money, sales } = today.ok
    ? today
    : { orders: [], count: 0, lowStock: [], money: false, sales: undefined };
  const unnamed = typed && (await attempt(back.unnamed(typed)));
  if (unnamed && !unnamed.ok) return { error: unnamed.error! };
  const request = unnamed && unnamed.text;
  const { rows, unread } =
    m.prints && (!request || ASKS_ORDERS.test(request))
      ? await decodeOrders(orders)
      : { rows: [], unread: 0 };
  if (unread > 0)
    notes.push(
      `${unread === 1 ? '1 order has' : `${unread} orders have`} a personalization code that can't be used. Open My shop to see why.`,
    );
  const unsure = new Set(orders.flatMap(({ id, unsure }) => (unsure ? [id] : [])));
  const ready = new Set(rows.flatMap(({ orderId = '' }) => (unsure.has(orderId) ? [] : [orderId])));

  const rsOff = !neighbours.research?.available();
  const asked = ownersWords(request);
  const looks =
    m.looksUp(id) && (!request || asksOutside(asked) || (ASKS_TRENDS.test(asked) && !isOwn(asked)));
  const questions = request
    ? questionsOf({ task: request, files: [] })
    : trendQuestions(office.S.settings.biz, m.prints, bestSellers(sales));
  const found = looks && !job.stopAsked ? await lookUp(m, id, jobId, questions) : null;
  if (found?.stopped) return { stopped: true };
  const trend = found?.trend;
  cost += found?.cost ?? 0;
  if (found?.note) notes.push(found.note);

  const catalogue = m.prints ? await loadCatalogue().catch(() => null) : null;
  const designs = catalogue?.parts.filter(({ kind }) => kind === 'design') ?? [];
  const { left } = capLeft(m.settings);
  const room = roomFor(rows, left);
  const types = typesFor(office.S.settings.biz.type);
  const done = m.doneSince(14);
  const ideas = `${request.slice(0, 200)}. ${trend?.text ?? ''}`.split(/[.!?\n]+/);
  const prompt = planPrompt({
    date: new Date().toDateString(),
    request,
    orders: orders.map((order) => ({ ...order, ready: ready.has(order.id) })),
    count,
    lowStock,
    sales: sales && shopFacts(sales, request),
    recent: done.map(({ title }) => title).toReversed(),
    unwanted: request ? [] : leftUndone(m),
    designs:
      catalogue && (!request || ASKS_TRENDS.test(request)) ? designsFor(catalogue, ideas, MOST_DESIGNS) : [],
    trending: trend?.brief,
    types,
    left: room,
  });

  if (job.stopAsked) return { stopped: true };
  const rules = prompt.system + (trend ? (neighbours.research?.RS_SYS ?? '') : '');
  const answer = await askAgent(office, id, { jobId, rules, task: prompt.task });
  cost += answer.cost;
  if (!answer.ok && answer.stopped) return { stopped: true };
  if (!answer.ok && request) return { error: answer.error!, cost };

  const own = localPlan({ lowStock, orders: count });
  let plan: Plan | null = null;
  /** Whether a job was left out that the AI's summary may mention. */
  let isCut = false;
  if (!answer.ok) notes.push(`${answer.error} ${OWN_PLAN}`);
  else {
    const ids = new Set(designs.map((design) => design.id));
    const read = parsePlan(answer.text, { types, designs: ids, max: left, isAnswer: request !== '' });
    if (!read.ok && request) return { error: read.error, cost };
    if (!read.ok) notes.push(`${read.error} ${OWN_PLAN}`);
    else {
      const [summaryNames, ...jobNames] = await namesBuyers(m, read.plan, prompt.system, designs);
      plan = { ...read.plan, jobs: read.plan.jobs.filter((_, i) => !jobNames[i]) };
      isCut = summaryNames === true || jobNames.includes(true) || read.isCut;
      notes.push(...read.fixes, ...(jobNames.includes(true) ? [NAMED] : []));
    }
  }

  const known = new Set(done.map(({ job }) => job));
  const isKnown = (one: PlanJob) =>
    known.has(jobKey(one)) || m.underWay(({ log }) => log?.job === jobKey(one));
  const wanted = (plan ?? own).jobs;
  // When the owner asks for it, a job may be repeated.
  const old = request ? [] : wanted.filter(isKnown);
  isCut ||= old.some((one) => speaksOf(plan?.summary ?? '', one));
  const fresh = wanted.filter((one) => !old.includes(one));
  const jobs = withOrders(fresh, rows, left);
  // The summary of a morning plan is replaced if it may mention a missing job. The answer to a question is always
  // kept.
  const summary = plan && (request || !isCut) ? plan.summary : own.summary;
  if (today.ok && today.warn) notes.push(today.warn);

  const biz: BizPlan = {
    type: 'plan',
    ...(request && { isAnswer: true }),
    summary,
    jobs: jobs.map((one) => ({ ...one, state: 'todo' })),
    // If My shop has no data at all, the plan explains how to add orders.
    money: money && !(count === 0 && lowStock.length === 0 && sales && hasNoOrders(sales)),
    orders: { n: count, ready: ready.size },
    low: lowStock.slice(0, 8),
    trend: trend?.text ? { text: trend.text, sources: trend.sources } : null,
    rsOff,
    notes: notes.slice(0, MOST_NOTES),
  };
  const task = typed ? `Plan: ${typed.slice(0, 1500)}` : 'Morning plan';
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

interface Found {
  trend?: Trend;
  cost: number;
  /** A message for the owner if there is no trend. */
  note?: string;
  stopped?: boolean;
}

interface Latest {
  questions: string;
  at: number;
  trend: Trend;
}

/**
 * The last result is kept under this key. If the plan is made again on the same morning, the lookup isn't paid for
 * twice.
 */
const LATEST = 'pelmora.trend';
const STILL_NEW_MS = 6 * 3_600_000;

async function lookUp(m: Manager, id: string, jobId: string, questions: string[]): Promise<Found> {
  const latest = kept(LATEST) as Latest | null;
  if (latest?.questions === questions.join('\n') && Math.abs(Date.now() - latest.at) < STILL_NEW_MS)
    return { cost: 0, trend: latest.trend };
  const asked = { questions, jobId, ...askedFor(m.office, id) };
  const call = () => calls<ResearchCalls>('research').lookup(asked);
  const found = await neighbours.research!.pays(call, id, jobId);
  const { cost } = found;
  if (!found.ok)
    return {
      cost,
      stopped: found.stopped,
      note: found.error && `What's trending wasn't checked: ${found.error}`,
    };
  const text = trendShort(withoutMarks(found.answers[0]?.text));
  const trend = { brief: found.brief, text, sources: found.sources.slice(0, 8) };
  keep(LATEST, { questions: questions.join('\n'), at: Date.now(), trend } satisfies Latest);
  return { cost, trend };
}

/**
 * The titles of jobs that recent plans suggested, but the owner didn't start. Order files aren't included: they are
 * needed until they are made.
 */
function leftUndone(m: Manager): string[] {
  return m.office.S.inbox
    .filter(({ at }) => at > Date.now() - DAYS_LEFT * 86_400_000)
    .flatMap((item) =>
      (planOf(item)?.jobs ?? []).filter(
        (job) => validJob(m, job) && job.type !== 'order_file' && standing(m, job, item) === 'open',
      ),
    )
    .map(({ title }) => title);
}

function speaksOf(summary: string, { title, product }: PlanJob): boolean {
  const said = new Set(wordsOf(summary).map(stem));
  return wordsOf(`${title} ${product}`).some((word) => word.length > 3 && said.has(stem(word)));
}

/**
 * Returns whether the plan's summary, and then each of its jobs, names a buyer. The AI never gets buyers' names, so
 * this only catches mistakes. Names that are also words, such as Rose and Mark, don't count, and neither do words
 * from the shop's own name, team and products.
 */
async function namesBuyers(
  { office: { S } }: Manager,
  { summary, jobs }: Plan,
  rules: string,
  designs: readonly { name: string; blurb?: string }[],
): Promise<boolean[]> {
  const split = /[^\p{L}]+/u;
  const { name, services } = S.settings.biz;
  const own = [rules, name, services, ...Object.values(S.team).map((agent) => agent.name)];
  const words = new Set(
    [...own, ...designs.map(({ name, blurb }) => `${name} ${blurb ?? ''}`)]
      .join(' ')
      .toLowerCase()
      .split(split),
  );
  const isWord = (word: string) => words.has(word) || NAMES_THAT_ARE_WORDS.has(word);
  const texts = [
    summary,
    ...jobs.map(({ title, why, product, task = '' }) => [title, why, product, task].join(' . ')),
  ];
  const prepared = texts.map((text) =>
    text.replace(/\p{Lu}\p{L}*/gu, (word) => (isWord(word.toLowerCase()) ? word.toLowerCase() : word)),
  );
  const answer = await attempt(back.named(prepared));
  return answer.ok ? answer.named : [];
}
