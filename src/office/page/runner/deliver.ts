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

/** Puts a new item on top of the Inbox, or moves an existing one there. */
export function arrive(item: InboxItem): void {
  S.inbox = [item, ...S.inbox.filter((other) => other !== item)];
  void trimInbox();
  save();
  // Save now: the result is paid for, and a phone may show it already. The normal delayed save is postponed at
  // every change, and busy agents change a lot. The microtask lets the caller mark the job as ended first.
  queueMicrotask(() => void saving.flushSave());
  changed('inbox');
  office.freshResult();
  notifyDone(item);
}

/** Delivers a finished result. Its job is kept in memory, for when the owner asks for changes. */
export function deliverItem(item: InboxItem, job?: AgentJob): void {
  if (job) keepJob(item.uid, job);
  S.stats.delivered += 1;
  arrive(item);
  track('result');
  setTimeout(() => office.checkReview(), REVIEW_MS);
}

/**
 * Puts an answer into the Inbox, or into the conversation that it continues. It doesn't wait for the agent's
 * walk, which is only an animation.
 */
export function deliver(id: string, job: AgentJob, result: JobResult): void {
  const conversation = job.threadOf && S.inbox.find((item) => item.uid === job.threadOf);
  if (!conversation) {
    const item = textItem(id, job, Date.now(), result);
    deliverItem(item, job);
    return;
  }
  addTurn(conversation, job.task, Date.now(), result);
  deliverItem(conversation);
  office.newAnswer(conversation.uid);
}
