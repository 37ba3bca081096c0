import { addTurn, textItem } from '../../core/deliver.js';
import type { AgentJob, JobResult } from '../../core/job.js';
import type { InboxItem } from '../../core/state.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { notifyDone, track } from '../frame/notices.js';
import { S, save, saving } from '../state/office.js';
import { keepJob } from './job_memory.js';
import { trimInbox } from './trim.js';

const REVIEW_MS = 4000;

/** Puts an item on top of the Inbox, where the owner sees it as new. */
export function arrive(item: InboxItem): void {
  S.inbox = [item, ...S.inbox.filter((other) => other !== item)];
  void trimInbox();
  save();
  // Paid for, and perhaps told to a phone already: busy agents would put the gathered save off again and again.
  // By then its job counts as ended too.
  queueMicrotask(() => void saving.flushSave());
  changed('inbox');
  office.freshResult();
  notifyDone(item);
}

/** A piece of work is done, and its job is remembered for changes to it. */
export function deliverItem(item: InboxItem, job?: AgentJob): void {
  if (job) keepJob(item.uid, job);
  S.stats.delivered += 1;
  arrive(item);
  track('result');
  setTimeout(() => office.checkReview(), REVIEW_MS);
}

/** An answer goes into the Inbox at once: the walk is only the show. */
export function deliver(id: string, job: AgentJob, result: JobResult): void {
  const talk = job.threadOf && S.inbox.find((item) => item.uid === job.threadOf);
  if (!talk) {
    const item = textItem(id, job, Date.now(), result);
    deliverItem(item, job);
    return;
  }
  addTurn(talk, job.task, Date.now(), result);
  deliverItem(talk);
  office.newAnswer(talk.uid);
}
