import { without } from '../../base/core/without.js';

const TEXTS = ['json', 'xml', 'csv', 'x-yaml', 'javascript', 'vnd.ms-excel'] as const;
const PICTURES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'] as const;

/** Types whose content is added to the task as text. */
export const TEXT_TYPES = new RegExp(`^(text/|application/(${TEXTS.join('|')}))`, 'i');

/** The pictures every provider with eyes can read. */
export const IMAGE_TYPES: readonly string[] = PICTURES;

/** What an AI gets at all: a file of any other type is left out, and its task is paid for without it. */
export type ReadType =
  `text/${string}` | `application/${(typeof TEXTS)[number]}` | 'application/pdf' | (typeof PICTURES)[number];

/** Letters of a text file that an agent gets. */
export const LONGEST_TEXT = 200_000;

/** Tables of numbers take more tokens than prose. */
const LETTERS_A_TOKEN = 3;
const TOKENS_A_PAGE = 2300;

/**
 * About how many tokens an AI reads in a text or PDF file, so that its price can be told before it is paid; and whether a
 * text goes on where that ends.
 */
export function readOf(mime: string, content: string): { tokens: number; isCut: boolean } {
  if (mime === 'application/pdf') return { tokens: pagesIn(content) * TOKENS_A_PAGE, isCut: false };
  const { length } = wordsOf(content);
  const isLong = length > LONGEST_TEXT;
  // Of a long web page its words alone are sent, which are few.
  if (isLong && mime === 'text/html') return { tokens: 0, isCut: false };
  return { tokens: Math.ceil(Math.min(length, LONGEST_TEXT) / LETTERS_A_TOKEN), isCut: isLong };
}

function pagesIn(content: string): number {
  const pages = content.match(/\/Type\s*\/Page(?![a-z])/gi)?.length ?? 0;
  // Others keep their pages packed, and most of those say their number first.
  const told = /\/Linearized[^>]{0,200}\/N\s+(\d{1,4})\b/.exec(content.slice(0, 2000))?.[1];
  return Math.max(1, pages, Number(told ?? 0));
}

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
