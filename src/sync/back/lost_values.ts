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

/** The owner's name for what has this id; empty for any other text. */
export type NameOf = (id: string) => string;

/** What has no name of its own, and what the owner reads elsewhere in other words. */
const TITLES: Record<string, string> = {
  'settings/shop': "My shop's settings",
  'fees/etsy': 'Fees of Etsy',
  'fees/tiktok': 'Fees of TikTok Shop',
  'fees/other': 'Fees of other sales',
  'details/business': 'Business details',
  'details/manager': 'Business Manager',
} satisfies Record<`fees/${keyof FeeTables}`, string> & Record<string, string>;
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
  const title = [name, task, color].find((one) => typeof one === 'string' && one);
  return String(title ?? TITLES[key] ?? key.replace('team/', 'Agent '))
    .replace(/\s+/g, ' ')
    .slice(0, 120);
}

/**
 * Writes down, for the owner, what was changed on both computers and could be kept only once. Gives the file's name, and
 * what it is about; null when nobody wrote any of it.
 */
export function writeLost(
  dir: string,
  all: Lost[],
  nameOf: NameOf,
  now: Date,
): { file: string; about: string[] } | null {
  const lost = all
    .map((one) => ({ ...one, lines: linesOf(one.values, nameOf) }))
    .filter(({ lines }) => lines.length);
  if (lost.length === 0) return null;
  const day = `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`;
  const time = `${two(now.getHours())}${two(now.getMinutes())}${two(now.getSeconds())}`;
  const entries = lost.map((one) => `\n## ${titleOf(one)}\n\n${one.lines.join('\n\n')}\n`);
  // The file reaches the others, too.
  const head =
    '# Changed on both computers\n\nThese were changed on two computers before they synced, and your office could ' +
    `keep only one version. This is what gave way: it was written on the computer "${hostname()}".\n`;
  mkdirSync(dir, { recursive: true });
  // The office and My shop may both have some within the same second.
  const file = `Changed on both computers ${day} ${time}.md`;
  appendFileSync(join(dir, file), `${head}${entries.join('')}\n`);
  return { file, about: lost.map(titleOf) };
}

/** What the owner can read of these values, a line for each. */
function linesOf(values: Fields, nameOf: NameOf): string[] {
  return Object.entries(values).flatMap(([field, value]) => {
    const name = nameOf(text(value));
    if (ID.test(field)) return name || [];
    const words = name || shown(value, nameOf);
    return words ? `${spaced(field)}: ${words}` : [];
  });
}

const ID = /^(?:u?id|\w+Id|at|created|updated)$/;
/** Paths, pictures and the marks of what lies in files. */
const UNREADABLE = new RegExp(`^(?:${MARK}|data:|[A-Za-z0-9+/=]{80,}$)`);

function shown(value: unknown, nameOf: NameOf): string {
  if (Array.isArray(value))
    return value
      .map((one) => shown(one, nameOf))
      .filter(Boolean)
      .join('; ');
  if (isRecord(value)) return linesOf(value, nameOf).join(', ');
  if (typeof value === 'boolean') return value ? 'yes' : 'no';
  return typeof value === 'string' && UNREADABLE.test(value) ? '' : String(value ?? '');
}

/** "costPerKg" is "cost per kg". */
const spaced = (field: string): string =>
  WORDS[field] ?? field.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);

function two(n: number): string {
  return String(n).padStart(2, '0');
}
