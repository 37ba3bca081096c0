import { without } from '../../base/core/without.js';

/** Types whose content is added to the task as text. */
export const TEXT_TYPES = /^(text\/|application\/(json|xml|csv|x-yaml|javascript|vnd\.ms-excel))/i;

/** The pictures every provider with eyes can read. */
export const IMAGE_TYPES: readonly string[] = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];

/** Letters of a text file that an agent gets. */
export const LONGEST_TEXT = 200_000;

/**
 * A text without the pictures and files that documents carry as endless letters: they are paid for, tell an agent
 * nothing, and leave no room for the words.
 */
export function wordsOf(text: string): string {
  const inOne = without(text, /(?<![\w+/\\])[\w+/\\]{1000}/g, /(?=[^\w+/\\=])|(?![^])/g, '…');
  return without(
    inOne,
    /^(?:[ \t]?[\w+/]{60,999}={0,2}\r?\n){10}/gm,
    /(?<=\n)(?![ \t]?[\w+/]{60,999}={0,2}\r?\n)|(?![^])/g,
    '…\n',
  );
}
