import { FONT_SIGNS } from './font_signs.js';

const RANGES = FONT_SIGNS.trim()
  .split(/\s+/)
  .map((range) => range.split('-').map((code) => parseInt(code, 16)))
  .map(([from, to = from]) => [from!, to!] as const);

function known(char: string): boolean {
  const code = char.codePointAt(0)!;
  return RANGES.some(([from, to]) => from <= code && code <= to);
}

/** Returns the character if one of the letterings (fonts) has it, else its letter without the accent, else ''. */
export function drawable(char: string): string {
  if (known(char)) return char;
  const plain = [...char.normalize('NFD').replace(/\p{M}/gu, '')];
  return plain.every(known) ? plain.join('') : '';
}

/** Splits words into the characters that people see. A letter and its accents may be several code points. */
export const shapesOf = (words: string): string[] =>
  Array.from(new Intl.Segmenter().segment(words), ({ segment }) => segment);

/** The message for an owner whose words have characters that no lettering has; '' if there are none. */
export function leftOut(words: string): string {
  const missing = shapesOf(words.normalize('NFC')).filter((shape) =>
    [...shape.replace(/[\p{M}\p{C}\s]/gu, '')].some((char) => drawable(char) === ''),
  );
  return missing.length > 0
    ? `The letterings don't have "${[...new Set(missing)].slice(0, 6).join('')}", so that is left out.`
    : '';
}

/** The limits of a text setting. The 3D engine enforces the same ones (`meant` in `parts/settings.py`). */
export interface TextRoom {
  /**
   * The most letters. The input field accepts more: if it stopped there, the end of a pasted phone number or date would
   * be lost unnoticed.
   */
  max?: number;
  /** The most lines. */
  lines?: number;
  /** The most names, separated by commas or line breaks. Each name gets a piece or a place of its own. */
  names?: number;
  /** The text is required. */
  needed?: boolean;
}

/** The message for a typed text that doesn't fit; '' if it does. */
export function wontFit(text: string, { max = Infinity, lines, names, needed }: TextRoom): string {
  if (needed && !text.trim()) return 'Nothing can be made without it.';
  const parts = text.split(names ? /[\n,;]/ : '\n').map((part) => part.trim());
  const most = names ?? lines ?? Infinity;
  const leftOver = parts.filter(Boolean).slice(most);
  if (leftOver.length > 0)
    return `Only ${most} ${names ? 'names' : 'lines'} fit. Left over: ${leftOver.join(', ')}.`;
  const rest = [...text.trim()].slice(max).join('').trim();
  const shown = rest.length > 30 ? `${rest.slice(0, 30)}…` : rest;
  return rest && `Only ${max} letters fit. Shorten it: "${shown}" is left over.`;
}
