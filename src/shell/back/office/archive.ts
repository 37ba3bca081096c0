import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { monthKey } from '../../../base/core/dates.js';
import { fields, list, number, text } from '../../../base/core/read.js';
import { MOST_ARCHIVED } from '../../../office/core/state.js';

/**
 * Appends results to readable Markdown files, one per local month. What was appended before a failure stays. `computer`:
 * its name, while other computers sync the folder: two that write into the same file would only make copies of it.
 */
export function archiveItems(
  folder: string,
  items: unknown,
  computer = '',
  now: () => number = Date.now,
): void {
  const whose = computer && ` (${computer.replace(/[^\p{L}\p{N} _-]+/gu, '-').slice(0, 40)})`;
  mkdirSync(folder, { recursive: true });
  const months = new Map<string, string>();
  for (const item of list(items).slice(0, MOST_ARCHIVED).map(fields)) {
    const at = new Date(number(item.at) || now());
    const when = Number.isNaN(at.getTime()) ? new Date(now()) : at;
    const month = monthKey(when);
    const entry =
      `\n\n---\n## ${text(item.agent).slice(0, 80) || 'Agent'} · ${when.toLocaleString()}\n` +
      `**Task:** ${text(item.task).slice(0, 4000)}\n\n${text(item.text).slice(0, 200_000)}\n`;
    months.set(month, (months.get(month) ?? '') + entry);
  }
  // On the disk before they leave the Inbox. Once for each file: a full Inbox may send hundreds.
  for (const [month, added] of months)
    appendFileSync(join(folder, `${month}${whose}.md`), added, { flush: true });
}
