import { dayKey } from './dates.js';
import { plainLetters } from './plain_letters.js';

/** "2026-12-21 1805 red-mug": how the folders and pictures made for a task are named. */
export function taskName(task: string, at: Date, wordless: string): string {
  const time = [at.getHours(), at.getMinutes()].map((n) => String(n).padStart(2, '0')).join('');
  const words =
    plainLetters(task)
      .toLowerCase()
      .match(/[a-z0-9]+/g) ?? [];
  return `${dayKey(at)} ${time} ${words.slice(0, 6).join('-').slice(0, 48) || wordless}`;
}
