import { text } from './read.js';

/**
 * Invisible characters, which can hide or disguise words: control characters other than tabs and line breaks,
 * zero-width characters, and marks that change the direction of the text.
 */
export const UNSEEN =
  /[\0-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f\xad\u200b-\u200f\u202a-\u202e\u2060-\u206f\ufeff\ufff9-\ufffb]/g;

/** Cleans a pasted key, code or address: a copy from a web page or a message may contain invisible characters. */
export const copied = (given: unknown): string => text(given).replace(UNSEEN, '').trim();
