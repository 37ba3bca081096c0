import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '../../base/core/result.js';

/** One call takes this many; the page removes only what it sent. */
const MOST = 2000;

/** Appends results to readable Markdown files, one per local month. What was appended before a failure stays. */
export function archiveItems(folder: string, items: unknown, now: () => number = Date.now): void {
  mkdirSync(folder, { recursive: true });
  for (const item of Array.isArray(items) ? items.slice(0, MOST) : []) {
    const fields = isRecord(item) ? item : {};
    const at = new Date(Number(fields.at) || now());
    const when = Number.isNaN(at.getTime()) ? new Date(now()) : at;
    const month = `${when.getFullYear()}-${String(when.getMonth() + 1).padStart(2, '0')}`;
    appendFileSync(
      join(folder, `${month}.md`),
      `\n\n---\n## ${text(fields.agent, 80) || 'Agent'} · ${when.toLocaleString()}\n` +
        `**Task:** ${text(fields.task, 4000)}\n\n${text(fields.text, 200_000)}\n`,
    );
  }
}

function text(value: unknown, longest: number): string {
  return typeof value === 'string' ? value.slice(0, longest) : '';
}
