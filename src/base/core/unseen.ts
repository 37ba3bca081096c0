import { text } from './read.js';

/**
 * What a text may hold and nobody sees: control characters but tabs and line ends, zero-width characters, and marks
 * that turn the direction. They hide words or disguise them.
 */
export const UNSEEN =
  /[\0-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f\xad\u200b-\u200f\u202a-\u202e\u2060-\u206f\ufeff\ufff9-\ufffb]/g;

/** A key, code or address as the owner means it: a copy from a page or a message may bring along what nobody sees. */
export const copied = (given: unknown): string => text(given).replace(UNSEEN, '').trim();
