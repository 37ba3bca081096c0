import { dayKey } from './dates.js';
import { plainLetters } from './plain_letters.js';

const DATED = /^\d{4}-\d\d-\d\d \d{4} /;
const LETTERS = 'bcdfghjkmnpqrstvwxz';
const TAG = new RegExp(`^(.+) [${LETTERS}]\\d[${LETTERS}]\\d[${LETTERS}]\\b`);

/**
 * Names the folder or picture that is made for a task: "2026-12-21 1805 red-mug k4m9t". The last word is a random tag.
 * Without it, two computers of the owner's could use the same name in the same minute, and sync would take both files
 * for one.
 */
export function taskName(task: string, at: Date, wordless: string): string {
  const time = [at.getHours(), at.getMinutes()].map((n) => String(n).padStart(2, '0')).join('');
  const words =
    plainLetters(task)
      .toLowerCase()
      .match(/[a-z0-9]+/g) ?? [];
  return `${dayKey(at)} ${time} ${words.slice(0, 6).join('-').slice(0, 48) || wordless} ${tag()}`;
}

/** Returns such a name without its date, time and tag: "red-mug". Any other name stays as it is. */
export function wordsIn(name: string): string {
  return DATED.test(name) ? name.replace(DATED, '').replace(TAG, '$1') : name;
}

/** The same name with a new tag. */
export const renamed = (name: string): string => `${name.replace(TAG, '$1')} ${tag()}`;

/** A random tag that can't be read as a word. */
function tag(): string {
  const one = (signs: string) => signs[Math.floor(Math.random() * signs.length)]!;
  return [LETTERS, '23456789', LETTERS, '23456789', LETTERS].map(one).join('');
}
