import { uid } from '../../base/core/uid.js';
import { extraOf, type AgentJob, type JobResult } from './job.js';
import type { InboxItem } from './state.js';

export function newItem(id: string, job: AgentJob, now: number, result: Partial<InboxItem>): InboxItem {
  const files = job.files.map((file) => file.name);
  return { uid: uid(), id, task: job.task, files, text: '', at: now, ...result };
}

/** An Inbox item for a job that failed. It has everything that is needed to try again, except the attachments. */
export function failedItem(id: string, job: AgentJob, now: number, text: string, cost?: number): InboxItem {
  const { threadOf, ...from } = extraOf(job);
  return newItem(id, job, now, {
    text,
    error: true,
    cost,
    ...(threadOf && { threadOf }),
    ...(Object.keys(from).length > 0 && { from }),
  });
}

/**
 * What an answer says about its web sources. Missing members are set to undefined on purpose, to clear the
 * values of the previous answer.
 */
const sourcesIn = ({ sources, checked, rsNote, rsHint }: JobResult) => ({ sources, checked, rsNote, rsHint });

export function textItem(id: string, job: AgentJob, now: number, result: JobResult): InboxItem {
  const { text, inTok, outTok, cost } = result;
  return newItem(id, job, now, { text, inTok, outTok, cost, status: 'new', ...sourcesIn(result) });
}

export function addTurn(item: InboxItem, ask: string, now: number, result: JobResult): void {
  const { text, cost } = result;
  // An answer without sources of its own may still cite [1]. That is a source of the previous answer, so keep
  // those sources.
  const keptSources = !result.sources &&
    /\[\d{1,2}\]/.test(text) && { sources: item.sources, checked: item.checked };
  const last = item.turns?.at(-1);
  // The owner's edits are only in `item.text`, which the new answer replaces. Keep them with the old answer.
  if (last) last.answer = item.text;
  else item.first = item.text;
  item.turns = [...(item.turns ?? []), { ask, answer: text, at: now, cost }];
  Object.assign(item, {
    text,
    at: now,
    cost: (item.cost ?? 0) + cost,
    status: 'new',
    edited: false,
    ...sourcesIn(result),
    ...keptSources,
  });
}
