import { uid } from '../../base/core/uid.js';
import { extraOf, type AgentJob, type JobResult } from './job.js';
import type { InboxItem } from './state.js';

/** A new Inbox entry for an agent's job. */
export function newItem(id: string, job: AgentJob, now: number, result: Partial<InboxItem>): InboxItem {
  const files = job.files.map((file) => file.name);
  return { uid: uid(), id, task: job.task, files, text: '', at: now, ...result };
}

/** A job that came to nothing. It keeps what is needed to try it again, but for its attachments. */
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

/** What an answer found on the web, as its Inbox entry keeps it. What it doesn't have replaces the last answer's. */
const found = ({ sources, checked, rsNote, rsHint }: JobResult) => ({ sources, checked, rsNote, rsHint });

export function textItem(id: string, job: AgentJob, now: number, result: JobResult): InboxItem {
  const { text, inTok, outTok, cost } = result;
  return newItem(id, job, now, { text, inTok, outTok, cost, status: 'new', ...found(result) });
}

/** The answer to a follow-up joins its conversation. */
export function addTurn(item: InboxItem, ask: string, now: number, result: JobResult): void {
  const { text, cost } = result;
  // Asked for a table of what was found, an agent names the same pages by their numbers.
  const still = !result.sources &&
    /\[\d{1,2}\]/.test(text) && { sources: item.sources, checked: item.checked };
  const last = item.turns?.at(-1);
  // The owner's edits stand in the item's text alone, whose place the new answer takes.
  if (last) last.answer = item.text;
  else item.first = item.text;
  item.turns = [...(item.turns ?? []), { ask, answer: text, at: now, cost }];
  Object.assign(item, {
    text,
    at: now,
    cost: (item.cost ?? 0) + cost,
    status: 'new',
    edited: false,
    ...found(result),
    ...still,
  });
}
