import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { words } from '../../base/back/platform.js';
import { fields, list, text } from '../../base/core/read.js';
import type { Rec } from '../core/records.js';

export interface Lost {
  key: string;
  record: Rec;
  values: Rec;
}

/** Writes down, for the owner, what was changed on both computers and could be kept only once. */
export function writeLost(dir: string, lost: Lost[], now: Date): void {
  const day = `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`;
  const time = `${two(now.getHours())}${two(now.getMinutes())}${two(now.getSeconds())}`;
  const entries = lost.map(({ key, record, values }) => {
    const title = [record.name, record.task, record.ref].find((one) => typeof one === 'string' && one) ?? key;
    const lines = Object.entries(values).map(([field, value]) => `${spaced(field)}: ${shown(value)}\n`);
    return `\n## ${String(title).replace(/\s+/g, ' ').slice(0, 120)}\n\n${lines.join('\n')}`;
  });
  const head =
    '# Changed on both computers\n\nThese were changed on two computers before they synced. The other ' +
    `computer's version is in your office now. This is what this ${words().computer} had.\n`;
  mkdirSync(dir, { recursive: true });
  // The office and My shop may both have some within the same second.
  appendFileSync(join(dir, `Changed on both computers ${day} ${time}.md`), `${head}${entries.join('')}\n`);
}

/** An order's items read as the owner knows them. */
function shown(value: unknown): string {
  if (typeof value === 'string') return value;
  const items = list(value).map(fields);
  if (items.length === 0 || !items.every(({ name }) => text(name))) return JSON.stringify(value);
  const price = (total: unknown) => (typeof total === 'number' ? ` for ${total.toFixed(2)}` : '');
  return items.map(({ name, qty, total }) => `${Number(qty) || 1} x ${text(name)}${price(total)}`).join(', ');
}

/** "costPerKg" is "cost per kg". */
const spaced = (field: string): string => field.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);

function two(n: number): string {
  return String(n).padStart(2, '0');
}
