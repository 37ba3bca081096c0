import { longDate } from '../../../base/core/dates.js';
import type { InboxItem } from '../../core/state.js';

/** What a result is called when it leaves the office as a document or a file. */
export function exportTitle(item: InboxItem, agent: string): string {
  return `${agent || 'Agent'}: ${item.task.replace(/\s+/g, ' ').trim().slice(0, 70)}`;
}

export function exportSubtitle(item: InboxItem, business: string): string {
  return [business, longDate(item.at)].filter(Boolean).join(' · ');
}

export function textFileName(item: InboxItem, agent: string): string {
  const name = (agent || 'Agent').replace(/[^\p{L}\p{N}_]+/gu, '-');
  return `${name}-${new Date(item.at).toISOString().slice(0, 10)}.txt`;
}
