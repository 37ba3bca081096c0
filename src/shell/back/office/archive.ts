import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { monthKey } from '../../../base/core/dates.js';
import { fields, list, number, text } from '../../../base/core/read.js';
import { MOST_ARCHIVED } from '../../../office/core/state.js';

/**
 * Appends results to readable Markdown files, one per local month. If it fails halfway, what was already appended
 * stays. `computer` is this computer's name, given only if other computers sync the folder. Each computer then writes
 * files of its own, because two that wrote into the same file would create conflicting copies.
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
  // Flushed to the disk, because the results are removed from the Inbox next. Written only once per file, because a
  // full Inbox may send hundreds of results.
  for (const [month, added] of months)
    appendFileSync(join(folder, `${month}${whose}.md`), added, { flush: true });
}
