import { UNSEEN } from '../../base/core/unseen.js';

/**
 * Converts text from the web to plain text of at most `most` characters. Shortens it first, so that each step is
 * fast.
 */
export function cleanText(value: unknown, most = 3000): string {
  const clean = asText(value)
    .slice(0, 2 * most + 200)
    .replace(/<[^<>]*>/g, ' ')
    .replace(UNSEEN, '')
    .replace(/={3,}/g, '==') // only brief() may write lines with "==="
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  return cutTo(clean, most);
}

/** Removes the unfinished last sentence or line of an answer that was cut off. */
export function wholeSentences(cut: string): string {
  return /^[^]*(?:[.!?](?=\s|$)|\n)/.exec(cut)?.[0] ?? '';
}

/**
 * Shortens a text to at most `most` characters. Never leaves half an emoji at the end, because AI services refuse
 * such a text.
 */
export function cutTo(text: string, most: number): string {
  return text.slice(0, most).replace(/[\uD800-\uDBFF]$/, '');
}

/**
 * Whole dates up to 2019, such as "1984-03-12" and "12.3.1984", are mostly dates of birth. Those after "on" stay, unless
 * it is "born on": sellers of birthday gifts ask "What song was number one on 7/20/1969?"
 */
const BORN =
  /(?<!(?<!\bborn )\bon )\b(?:(?:19\d\d|20[01]\d)([-./])\d{1,2}\1\d{1,2}|\d{1,2}([-./])\d{1,2}\2(?:19\d\d|20[01]\d))\b/gi;

/** Replaces links, email addresses, phone numbers and dates of birth with "[link]", "[email]", "[phone]" or "[date]". */
export function privateText(value: unknown): string {
  return asText(value)
    .slice(0, 4000)
    .replace(/\b(?:https?|ftp|file):\/\/[^\s<>"']*/gi, '[link]')
    .replace(/\bwww\.[^\s<>"']*/gi, '[link]')
    .replace(/[a-z0-9_.%+-]{1,64}@[a-z0-9_-]{1,63}(?:\.[a-z0-9_-]{1,63})+/gi, '[email]')
    .replace(/\+?\(?\d[\d\s()./-]{6,22}\d/g, (found) =>
      found.replace(/\D/g, '').length >= 9 ? '[phone]' : found,
    )
    .replace(BORN, '[date]')
    .replace(/\b\d{3}(?:-| (?!19|20))\d{4}\b(?! \d)/g, '[phone]'); // "F 150 2019" is a car and its year
}

function asText(value: unknown): string {
  return value == null ? '' : String(value);
}
