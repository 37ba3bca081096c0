import { FONT_SIGNS } from './font_signs.js';

const RANGES = FONT_SIGNS.trim()
  .split(/\s+/)
  .map((range) => range.split('-').map((code) => parseInt(code, 16)))
  .map(([from, to = from]) => [from!, to!] as const);

function known(char: string): boolean {
  const code = char.codePointAt(0)!;
  return RANGES.some(([from, to]) => from <= code && code <= to);
}

/** The character, else its plain letter where only the accent is in no lettering, else nothing. */
export function drawable(char: string): string {
  if (known(char)) return char;
  const plain = [...char.normalize('NFD').replace(/\p{M}/gu, '')];
  return plain.every(known) ? plain.join('') : '';
}

/** The letters, each with its accents: some are characters of their own. */
export const shapesOf = (words: string): string[] =>
  Array.from(new Intl.Segmenter().segment(words), ({ segment }) => segment);

/** What to tell an owner whose words have signs that none of the letterings has; '' when all can be made. */
export function leftOut(words: string): string {
  const missing = shapesOf(words.normalize('NFC')).filter((shape) =>
    [...shape.replace(/[\p{M}\p{C}\s]/gu, '')].some((char) => drawable(char) === ''),
  );
  return missing.length > 0
    ? `The letterings don't have "${[...new Set(missing)].slice(0, 6).join('')}", so that is left out.`
    : '';
}

/** What a text setting takes. The 3D engine refuses the rest (`meant` in `parts/settings.py`). */
export interface TextRoom {
  /** The most letters. Fields take more: one that stops there drops the end of a pasted phone number or date unseen. */
  max?: number;
  /** The most lines. */
  lines?: number;
  /** The most names, with commas or one a line: each gets a piece or a place of its own. */
  names?: number;
  /** Nothing can be made without it. */
  needed?: boolean;
}

/** What to tell whoever types a text that can't be made whole; '' when it can. */
export function wontFit(text: string, { max = Infinity, lines, names, needed }: TextRoom): string {
  if (needed && !text.trim()) return 'Nothing can be made without it.';
  const all = text.split(names ? /[\n,;]/ : '\n').map((one) => one.trim());
  const most = names ?? lines ?? Infinity;
  const over = all.filter(Boolean).slice(most);
  if (over.length > 0) return `Only ${most} ${names ? 'names' : 'lines'} fit. Left over: ${over.join(', ')}.`;
  const rest = [...text.trim()].slice(max).join('').trim();
  const shown = rest.length > 30 ? `${rest.slice(0, 30)}…` : rest;
  return rest && `Only ${max} letters fit. Shorten it: "${shown}" is left over.`;
}
