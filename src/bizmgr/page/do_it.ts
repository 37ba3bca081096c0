import { CHIEF, MANAGER } from '../../office/core/desks.js';
import type { ManagerWork } from '../../office/core/job.js';
import type { InboxItem } from '../../office/core/state.js';
import { len } from '../../kwresearch/core/kwrules.js';
import { doubtQuestion } from '../../personalize/core/doubts.js';
import {
  isHelper,
  isType,
  needsProduct,
  TYPES,
  typesFor,
  type Estimate,
  type TypeKey,
} from '../core/jobs.js';
import { jobKey } from '../core/plan.js';
import type { PlannedJob } from '../core/plan_item.js';
import { isDesign } from '../core/product_card.js';
import { logDone } from '../core/settings.js';
import { decode, ORDER_RE } from './codes.js';
import type { Manager } from './manager.js';

interface Assignment {
  agent: string;
  task: string;
  /** The kind of job, if it runs through run.ts. Without it, the agent gets an ordinary task. */
  biz?: string;
  bizFor?: ManagerWork;
}

/** An ordinary text task. Without `kind`, a 3D designer who stands in for a missing teammate would build a model. */
const PLAIN = { kind: 'text', shop: true } as const;

/** Decides which agent gets a job, and how the task is worded. */
function assignmentOf(m: Manager, job: PlannedJob): Assignment {
  const { product, design, code, orderId, why } = job;
  const teammate = (key: string) => m.helper(key) ?? CHIEF;
  switch (job.type) {
    case 'new_product':
      return { agent: MANAGER, task: `New product: ${product}`, biz: 'design', bizFor: { product, design } };
    case 'listing':
      return { agent: m.writer, task: `Etsy listing: ${product}`, biz: 'listing', bizFor: { product } };
    case 'marketing': {
      const agent = m.helper('social') ?? m.writer;
      return { agent, task: `Video script: ${product}`, biz: 'script', bizFor: { product } };
    }
    case 'order_file': {
      const task = `Make the print file for an order: ${product}`;
      return { agent: MANAGER, task, biz: 'orderfile', bizFor: { code, orderId, product } };
    }
    case 'make_more': {
      const reason = why ? ` (${why})` : '';
      const task = `Plan a print batch to make more "${product}" before it runs out.${reason} Give a short plan: how many to print, which printer and material, and when. Keep it simple.`;
      return { agent: teammate('production'), task };
    }
    case 'research': {
      const task = `Research this product idea for our shop: ${product}. What do buyers want (styles, sizes, colors), and what do similar items cost? Call prices estimates and cite sources.`;
      return { agent: teammate('research'), task };
    }
    case 'ask_agent':
      return { agent: teammate(job.helper ?? ''), task: job.task ?? '' };
  }
}

/** The agent's name, for "Asks <name>" in the plan. */
export const askedAgent = (m: Manager, job: PlannedJob): string => m.nameOf(assignmentOf(m, job).agent);

/** The price of a job for the agent that gets it. */
export function estimateOf(m: Manager, job: PlannedJob): Estimate {
  const { agent, task, biz } = assignmentOf(m, job);
  return biz ? m.estimateFor(job.type) : m.estimateFor(job.type, agent, task);
}

/** Checks a job again before it runs, because a saved plan may come from a backup or another computer. */
export function validJob(m: Manager, job: PlannedJob | undefined): job is PlannedJob {
  if (!job || !isType(job.type) || !typesFor(m.office.S.settings.biz.type).includes(job.type)) return false;
  const between = (text: unknown, least: number, most: number) =>
    typeof text === 'string' && text.length >= least && len(text) <= most;
  return (
    (!needsProduct(job.type) || between(job.product, 3, 80)) &&
    (job.type !== 'ask_agent' || (isHelper(job.helper) && between(job.task, 8, 600))) &&
    (job.type !== 'order_file' || (typeof job.code === 'string' && ORDER_RE.test(job.code))) &&
    (!job.design || isDesign(job.design))
  );
}

/** The current state of a job. It may also have been done from another plan, a product card or the keyword research. */
export function standing(
  m: Manager,
  job: PlannedJob,
  plan: InboxItem | undefined,
): 'open' | 'running' | 'sent' | 'done' {
  if (job.state === 'sent' || job.state === 'done') return job.state;
  if (!plan) return 'open';
  const key = jobKey(job);
  if (m.underWay((work) => (work.planUid === plan.uid && work.jobRef === job.id) || work.log?.job === key))
    return 'running';
  const since = m.doneSince(30).find((done) => done.at > plan.at && done.job === key);
  return !since ? 'open' : since.task ? 'sent' : 'done';
}

/**
 * Jobs that were clicked but haven't started yet, because keys are checked and the owner is asked first. A second
 * click is ignored meanwhile.
 */
const starting = new Set<PlannedJob>();

/**
 * Gives a job to its agent. Returns false if that isn't possible. `plan` is missing for jobs from the manager's
 * window.
 */
export async function doIt(
  m: Manager,
  job: PlannedJob | undefined,
  plan?: InboxItem,
  say = (why: string) => m.office.note(why, true),
): Promise<boolean> {
  const { office } = m;
  const refuse = (why: string) => {
    say(why);
    return false;
  };
  const open = (one: PlannedJob) => standing(m, one, plan) === 'open';
  if (!validJob(m, job)) return refuse("That job can't be run. Make a new plan.");
  if (!open(job) || starting.has(job)) return false;
  if (!m.isOn) return refuse('Turn on the Business Manager first.');

  starting.add(job);
  try {
    await office.refreshKeys().catch(() => {});
    const { agent, task, biz, bizFor } = assignmentOf(m, job);
    const name = m.nameOf(agent);
    if (!office.IDS.includes(agent)) return refuse(`${name} isn't in your office right now.`);
    // Picking a design is free, so only the agent that writes the listing needs a key and a budget.
    const payer = job.type === 'new_product' ? m.writer : agent;
    const whyNot = () => (biz ? m.whyNot(payer, job.type) : office.whyNotWork(agent, task, [], PLAIN));
    const problem = job.type === 'order_file' ? '' : whyNot();
    if (problem) return refuse(problem);
    const question = await questionFor(m, job, name);
    if (question && !(await office.confirm({ yes: 'Do it', danger: false, ...question }))) return false;
    if (question && bizFor?.code) bizFor.agreed = true;
    if (!open(job) || !m.takeJob(say)) return false;

    // This has to happen before `assign`: a job that fails immediately sets its error there.
    job.state = 'todo';
    delete job.error;
    const from = plan && { planUid: plan.uid, jobRef: job.id };
    const log =
      job.type === 'order_file'
        ? { title: `Print file for an order: ${job.product}` }
        : { title: job.title, job: jobKey(job) };
    const calledOff = () => {
      job.state = 'todo';
      m.settings.done = m.settings.done.filter((one) => one.task !== task);
      m.changed();
    };
    const extra = biz ? { biz, bizFor: { ...bizFor, ...from, log } } : { ...PLAIN, calledOff };
    const answer = office.assign(agent, task, [], extra);
    if (answer === 'gone') {
      m.changed();
      return false;
    }
    if (!biz) {
      job.state = 'sent';
      logDone(m.settings, { ...log, task });
    }
    job.to = name;
    m.changed();
    office.note(
      answer === 'queued'
        ? `${name} is busy. "${job.title}" is next in their queue.`
        : `${name} is on it: ${job.title}.`,
    );
    return true;
  } finally {
    starting.delete(job);
  }
}

/**
 * Returns the question that the owner has to answer before a job starts, or null. Jobs with several steps need one,
 * and so do tasks written by the AI, and pieces with a doubtful text.
 */
async function questionFor(
  m: Manager,
  job: PlannedJob,
  name: string,
): Promise<{ title: string; text: string; yes?: string } | null> {
  if (job.type === 'order_file') {
    const row = await decode(job.code!);
    return row?.ok && row.flagged && !row.made ? doubtQuestion(row) : null;
  }
  const cost = estimateOf(m, job).text;
  if (job.type === 'ask_agent')
    return {
      title: `Send this task to ${name}?`,
      text: `The Business Manager asks ${name} to do this:\n\n"${job.task}"\n\nRuns on your own AI key: ${cost}. Nothing is posted: the answer lands in your Inbox for you to check.`,
    };
  if (job.type === 'new_product') {
    const prices = m.looksUp(m.writer) ? ' after checking prices on the web' : '';
    return {
      title: 'Start this new product?',
      text: `${m.nameOf(MANAGER)} picks a design from your Library, then ${m.nameOf(m.writer)} writes the Etsy listing${prices}. You can then make the print file and product photos with one click each.\n\nRuns on your own AI key: ${cost}. Nothing is posted or listed: each step lands in your Inbox for you to check.`,
    };
  }
  const { steps, blurb }: { steps: readonly string[]; blurb: string } = TYPES[job.type satisfies TypeKey];
  if (steps.length < 2) return null;
  return {
    title: 'Run these steps?',
    text: `${blurb}. Runs on your own AI key: ${cost}. Nothing is posted: it lands in your Inbox for you to check.`,
  };
}
