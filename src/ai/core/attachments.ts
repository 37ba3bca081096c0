import { without } from '../../base/core/without.js';

const TEXTS = ['json', 'xml', 'csv', 'x-yaml', 'javascript', 'vnd.ms-excel'] as const;
const PICTURES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'] as const;

/** Types whose content is added to the task as text. */
export const TEXT_TYPES = new RegExp(`^(text/|application/(${TEXTS.join('|')}))`, 'i');

/** Picture formats that every provider with image input can read. */
export const IMAGE_TYPES: readonly string[] = PICTURES;

/**
 * File types that are sent to an AI. A file of any other type would be left out, and the owner would pay for an
 * answer that ignores it.
 */
export type ReadType =
  `text/${string}` | `application/${(typeof TEXTS)[number]}` | 'application/pdf' | (typeof PICTURES)[number];

/** The longest text of a file that is sent to an agent, in characters. */
export const LONGEST_TEXT = 200_000;

/** Low, because tables of numbers take more tokens than prose. */
const LETTERS_A_TOKEN = 3;
const TOKENS_A_PAGE = 2300;

/**
 * Estimates the tokens of a text or PDF file, so that the price can be shown before it is paid. `isCut` is true if
 * only the beginning of a long text is sent.
 */
export function readOf(mime: string, content: string): { tokens: number; isCut: boolean } {
  if (mime === 'application/pdf') return { tokens: pagesIn(content) * TOKENS_A_PAGE, isCut: false };
  const { length } = wordsOf(content);
  const isLong = length > LONGEST_TEXT;
  // Only the visible text of a long web page is sent, and that is short.
  if (isLong && mime === 'text/html') return { tokens: 0, isCut: false };
  return { tokens: Math.ceil(Math.min(length, LONGEST_TEXT) / LETTERS_A_TOKEN), isCut: isLong };
}

function pagesIn(content: string): number {
  const pages = content.match(/\/Type\s*\/Page(?![a-z])/gi)?.length ?? 0;
  // Compressed PDFs hide their pages, but most of them state the number of pages near the start.
  const stated = /\/Linearized[^>]{0,200}\/N\s+(\d{1,4})\b/.exec(content.slice(0, 2000))?.[1];
  return Math.max(1, pages, Number(stated ?? 0));
}

/**
 * Removes embedded pictures and files from a text. Their encoded data costs tokens, tells an agent nothing, and
 * leaves no room for the words.
 */
export function wordsOf(text: string): string {
  const withoutLongRuns = without(text, /(?<![\w+/\\])[\w+/\\]{1000}/g, /(?=[^\w+/\\=])|(?![^])/g, '…');
  return without(
    withoutLongRuns,
    /^(?:[ \t]?[\w+/]{60,999}={0,2}\r?\n){10}/gm,
    /(?<=\n)(?![ \t]?[\w+/]{60,999}={0,2}\r?\n)|(?![^])/g,
    '…\n',
  );
}
