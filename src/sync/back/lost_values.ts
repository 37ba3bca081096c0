import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { words } from '../../base/back/platform.js';
import type { Rec } from '../core/records.js';

export interface Lost {
  key: string;
  record: Rec;
  values: Rec;
}

/** What has no name of its own, and what the owner reads elsewhere in other words. */
const TITLES: Record<string, string> = {
  'settings/shop': "My shop's settings",
  'fees/etsy': 'Fees of Etsy',
  'fees/tiktok': 'Fees of TikTok Shop',
  'fees/other': 'Fees of other sales',
  'details/business': 'Business details',
  'details/manager': 'Business Manager',
};
const WORDS: Record<string, string> = {
  kwh: 'electricity price per kWh',
  priceKg: 'filament price per kg',
  instr: 'instructions',
  lowAt: 'warn below',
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
 * what it is about.
 */
export function writeLost(dir: string, lost: Lost[], now: Date): { file: string; about: string[] } {
  const day = `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`;
  const time = `${two(now.getHours())}${two(now.getMinutes())}${two(now.getSeconds())}`;
  const entries = lost.map((one) => {
    const lines = Object.entries(one.values).map(([field, value]) => `${spaced(field)}: ${shown(value)}\n`);
    return `\n## ${titleOf(one)}\n\n${lines.join('\n')}`;
  });
  const head =
    '# Changed on both computers\n\nThese were changed on two computers before they synced. The other ' +
    `computer's version is in your office now. This is what this ${words().computer} had.\n`;
  mkdirSync(dir, { recursive: true });
  // The office and My shop may both have some within the same second.
  const file = `Changed on both computers ${day} ${time}.md`;
  appendFileSync(join(dir, file), `${head}${entries.join('')}\n`);
  return { file, about: lost.map(titleOf) };
}

const shown = (value: unknown): string => (typeof value === 'string' ? value : JSON.stringify(value));

/** "costPerKg" is "cost per kg". */
const spaced = (field: string): string =>
  WORDS[field] ?? field.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);

function two(n: number): string {
  return String(n).padStart(2, '0');
}
