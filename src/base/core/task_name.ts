import { dayKey } from './dates.js';
import { plainLetters } from './plain_letters.js';

const DATED = /^\d{4}-\d\d-\d\d \d{4} /;
const LETTERS = 'bcdfghjkmnpqrstvwxz';
const TAG = new RegExp(`^(.+) [${LETTERS}]\\d[${LETTERS}]\\d[${LETTERS}]\\b`);

/**
 * "2026-12-21 1805 red-mug k4m9t": how the folders and pictures made for a task are named. The last word is a tag: two of
 * the owner's computers may make the same in one minute, and sync would take both for one.
 */
export function taskName(task: string, at: Date, wordless: string): string {
  const time = [at.getHours(), at.getMinutes()].map((n) => String(n).padStart(2, '0')).join('');
  const words =
    plainLetters(task)
      .toLowerCase()
      .match(/[a-z0-9]+/g) ?? [];
  return `${dayKey(at)} ${time} ${words.slice(0, 6).join('-').slice(0, 48) || wordless} ${tag()}`;
}

/** Such a name without its date, time and tag: "red-mug". Others stay as they are. */
export function wordsIn(name: string): string {
  return DATED.test(name) ? name.replace(DATED, '').replace(TAG, '$1') : name;
}

/** The same words for something else. */
export const renamed = (name: string): string => `${name.replace(TAG, '$1')} ${tag()}`;

/** It can't be read as a word. */
function tag(): string {
  const one = (signs: string) => signs[Math.floor(Math.random() * signs.length)]!;
  return [LETTERS, '23456789', LETTERS, '23456789', LETTERS].map(one).join('');
}
