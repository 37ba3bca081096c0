import { appendFileSync, mkdirSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import type { FeeTables } from '../../money/core/fees.js';
import { MARK } from '../core/portable.js';
import type { Rec } from '../core/records.js';

export interface Lost {
  key: string;
  record: Rec;
  values: Rec;
}

/** The owner's name for the record with this id. Empty if the text isn't such an id. */
export type NameOf = (id: string) => string;

/** Titles for records without a name of their own. */
const TITLES: Record<string, string> = {
  'settings/shop': "My shop's settings",
  'fees/etsy': 'Fees of Etsy',
  'fees/tiktok': 'Fees of TikTok Shop',
  'fees/other': 'Fees of other sales',
  'details/business': 'Business details',
  'details/manager': 'Business Manager',
} satisfies Record<`fees/${keyof FeeTables}`, string> & Record<string, string>;
/** Fields that the owner knows by other words. */
const WORDS: Record<string, string> = {
  kwh: 'electricity price per kWh',
  priceKg: 'filament price per kg',
  instr: 'instructions',
  lowAt: 'warn below',
  qty: 'pieces',
  match: 'also sold as',
  dow: 'day of the week',
  freq: 'how often',
  cap: 'jobs a day',
  biz: 'Business Manager',
  t3d: 'makes 3D models',
  img: 'makes pictures',
  web: 'looks things up',
};

function titleOf({ key, record }: Lost): string {
  const { name, task, color } = record;
  const title = [name, task, color].find((candidate) => typeof candidate === 'string' && candidate);
  return String(title ?? TITLES[key] ?? key.replace('team/', 'Agent '))
    .replace(/\s+/g, ' ')
    .slice(0, 120);
}

/**
 * Writes a file for the owner with the values that were changed on both computers, and of which only one could be
 * kept. Returns the file's name and what it's about. Null if the owner wrote none of the values.
 */
export function writeLost(
  dir: string,
  all: Lost[],
  nameOf: NameOf,
  now: Date,
): { file: string; about: string[] } | null {
  const lost = all
    .map((entry) => ({ ...entry, lines: linesOf(entry.values, nameOf) }))
    .filter(({ lines }) => lines.length);
  if (lost.length === 0) return null;
  const day = `${now.getFullYear()}-${twoDigits(now.getMonth() + 1)}-${twoDigits(now.getDate())}`;
  const time = `${twoDigits(now.getHours())}${twoDigits(now.getMinutes())}${twoDigits(now.getSeconds())}`;
  const entries = lost.map((entry) => `\n## ${titleOf(entry)}\n\n${entry.lines.join('\n\n')}\n`);
  // The file syncs to the other computers, so it says where these values were written.
  const head =
    '# Changed on both computers\n\nThese were changed on two computers before they synced, and your office could ' +
    `keep only one version. This is what gave way: it was written on the computer "${hostname()}".\n`;
  mkdirSync(dir, { recursive: true });
  // The office and My shop may both report values within the same second.
  const file = `Changed on both computers ${day} ${time}.md`;
  appendFileSync(join(dir, file), `${head}${entries.join('')}\n`);
  return { file, about: lost.map(titleOf) };
}

/** The values that say something to the owner, a line for each. */
function linesOf(values: Fields, nameOf: NameOf): string[] {
  return Object.entries(values).flatMap(([field, value]) => {
    const name = nameOf(text(value));
    if (ID.test(field)) return name || [];
    const words = name || textOf(value, nameOf);
    return words ? `${wordsFor(field)}: ${words}` : [];
  });
}

const ID = /^(?:u?id|\w+Id|at|created|updated)$/;
/** Paths, pictures and other encoded content say nothing to the owner. */
const UNREADABLE = new RegExp(`^(?:${MARK}|data:|[A-Za-z0-9+/=]{80,}$)`);

function textOf(value: unknown, nameOf: NameOf): string {
  if (Array.isArray(value))
    return value
      .map((part) => textOf(part, nameOf))
      .filter(Boolean)
      .join('; ');
  if (isRecord(value)) return linesOf(value, nameOf).join(', ');
  if (typeof value === 'boolean') return value ? 'yes' : 'no';
  return typeof value === 'string' && UNREADABLE.test(value) ? '' : String(value ?? '');
}

/** "costPerKg" is "cost per kg". */
const wordsFor = (field: string): string =>
  WORDS[field] ?? field.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);

function twoDigits(n: number): string {
  return String(n).padStart(2, '0');
}
