import { uid } from '../../../base/core/uid.js';
import { failedItem } from '../../core/deliver.js';
import type { AgentJob, AgentRuntime, RunningJob } from '../../core/job.js';
import { unfinished } from '../../core/unfinished.js';
import type { Work } from '../../core/work.js';
import { changed, whenChanged } from '../events.js';
import { A } from '../room/records.js';
import { noteUnderWay } from './noted.js';

interface Bill {
  uid: string;
  agent: string;
  /** US dollars. */
  cost: number;
  job?: string;
}

const entered = new Map<string, Work>();
const open = new Set<Bill>();
let noting = false;

/** What features do beside the agents' tasks. */
export const otherWork = (): Work[] => [...entered.values()];

/** Whether the end of this page would take work along. */
export const isAtWork = (): boolean =>
  entered.size > 0 || Object.values(A).some((agent) => jobsOf(agent).length > 0);

/**
 * Enters work in the one list of what is under way: Working now shows it, closing and restarting ask about it, sync
 * waits for it, and the next start tells what became of it. The result ends it.
 */
export function atWork(work: Work): () => void {
  const id = uid();
  entered.set(id, work);
  changed('active');
  return () => {
    if (entered.delete(id)) changed('active');
  };
}

/**
 * Notes what a service may bill from now on, for which job. Call the result once the real price is counted: should the
 * page end before, the next start counts it.
 */
export function mayBill(agent: string, cost: number, job?: string): () => void {
  const bill = { uid: uid(), agent, cost, ...(job && { job }) };
  open.add(bill);
  note();
  return () => {
    // The work that it was for may end in the same breath.
    if (open.delete(bill)) queueMicrotask(note);
  };
}

/** What the work under way may still cost, all together. */
export const reserved = (): number => dollars([...open]);

const dollars = (bills: readonly Bill[]): number => bills.reduce((sum, { cost }) => sum + cost, 0);

type Job = AgentJob & Partial<RunningJob>;

/**
 * What an agent works on and has in the queue. A job that was stopped on purpose is nothing to tell of, but for a model: what
 * was built of it is still being saved.
 */
export const jobsOf = ({ state, job, queue }: AgentRuntime): Job[] =>
  [...(state === 'working' && job ? [job] : []), ...queue].filter(
    ({ stopAsked, built }: Job) => !stopAsked || built,
  );

/** Once what the last run of the page left behind was read: its note is written over from now on. */
export function startNoting(): void {
  if (!noting) whenChanged('active', note);
  noting = true;
  note();
}

function note(): void {
  if (!noting) return;
  const billed = (job?: string) => dollars([...open].filter((bill) => job !== undefined && bill.job === job));
  const tasks = Object.values(A).flatMap(({ id, ...agent }) =>
    jobsOf({ id, ...agent }).map((job) => {
      const mayCost = billed(job.aiId ?? job.imgId ?? job.wsId);
      const cost = (job.spent ?? 0) + mayCost;
      return { ...failedItem(id, job, 0, unfinished({ ...job, mayCost }), cost), uid: job.uid! };
    }),
  );
  const others = [...entered].map(([uid, { id, lost }]) => {
    const cost = billed(id);
    return { ...(lost && { ...lost, text: unfinished({ mayCost: cost }), error: true, cost }), uid };
  });
  noteUnderWay({ tasks: [...tasks, ...others], bills: [...open] });
}
