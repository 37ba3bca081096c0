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

const registered = new Map<string, Work>();
const openBills = new Set<Bill>();
let isNoting = false;

/** Work that features have registered with atWork(). Agents' jobs aren't in it. */
export const otherWork = (): Work[] => [...registered.values()];

/** Whether closing the page now would lose work. */
export const isAtWork = (): boolean =>
  registered.size > 0 || Object.values(A).some((agent) => jobsOf(agent).length > 0);

/**
 * Registers work that isn't an agent's job. Until the returned function is called, "Working now" lists the
 * work, closing and restarting ask first, and sync waits. If the page closes anyway, the next start puts
 * `work.lost` into the Inbox.
 */
export function atWork(work: Work): () => void {
  const id = uid();
  registered.set(id, work);
  changed('active');
  return () => {
    if (registered.delete(id)) changed('active');
  };
}

/**
 * Reserves US dollars for a request that a service may charge for. Call the returned function once the real
 * cost is counted. If the page closes before that, the next start counts the reserved amount.
 */
export function mayBill(agent: string, cost: number, job?: string): () => void {
  const bill = { uid: uid(), agent, cost, ...(job && { job }) };
  openBills.add(bill);
  note();
  return () => {
    // The job may end in this same tick. Waiting for that avoids a list on disk that has the job without its
    // cost.
    if (openBills.delete(bill)) queueMicrotask(note);
  };
}

/** US dollars that all running work together may still cost. */
export const reserved = (): number => dollars([...openBills]);

const dollars = (bills: readonly Bill[]): number => bills.reduce((sum, { cost }) => sum + cost, 0);

type Job = AgentJob & Partial<RunningJob>;

/**
 * An agent's current job and their queue. A job that the owner stopped is left out, because nobody needs to
 * hear that it was lost. The exception is a 3D build: what was built so far is still being saved.
 */
export const jobsOf = ({ state, job, queue }: AgentRuntime): Job[] =>
  [...(state === 'working' && job ? [job] : []), ...queue].filter(
    ({ stopAsked, built }: Job) => !stopAsked || built,
  );

/**
 * Starts keeping the list on disk. Call it after leftUnderWay(), because it overwrites the list of the last
 * session.
 */
export function startNoting(): void {
  if (!isNoting) whenChanged('active', note);
  isNoting = true;
  note();
}

function note(): void {
  if (!isNoting) return;
  const billed = (job?: string) =>
    dollars([...openBills].filter((bill) => job !== undefined && bill.job === job));
  const tasks = Object.values(A).flatMap(({ id, ...agent }) =>
    jobsOf({ id, ...agent }).map((job) => {
      const mayCost = billed(job.aiId ?? job.imgId ?? job.wsId);
      const cost = (job.spent ?? 0) + mayCost;
      return { ...failedItem(id, job, 0, unfinished({ ...job, mayCost }), cost), uid: job.uid! };
    }),
  );
  const others = [...registered].map(([uid, { id, lost }]) => {
    const cost = billed(id);
    return { ...(lost && { ...lost, text: unfinished({ mayCost: cost }), error: true, cost }), uid };
  });
  noteUnderWay({ tasks: [...tasks, ...others], bills: [...openBills] });
}
