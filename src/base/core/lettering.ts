const HAS = /[\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}]/u;
const MAY_LACK = /[\p{L}\p{Extended_Pictographic}]/u;
const SIGNS = '©®™';

/** What to tell an owner whose words have signs that none of the letterings has; '' when all can be made. */
export function leftOut(words: string): string {
  const shapes = [...new Intl.Segmenter().segment(words)].map(({ segment }) => segment);
  const missing = shapes.filter((c) => MAY_LACK.test(c) && !HAS.test(c) && !SIGNS.includes(c));
  return missing.length > 0
    ? `The letterings don't have "${[...new Set(missing)].slice(0, 6).join('')}", so that is left out.`
    : '';
}

/** What a text setting takes. The 3D engine refuses the rest (`meant` in `parts/settings.py`). */
export interface TextRoom {
  /** The most lines. */
  lines?: number;
  /** The most names, with commas or one a line: each gets a piece or a place of its own. */
  names?: number;
  /** Nothing can be made without it. */
  needed?: boolean;
}

/** What to tell whoever types a text that can't be made whole; '' when it can. */
export function wontFit(text: string, { lines, names, needed }: TextRoom): string {
  if (needed && !text.trim()) return 'Nothing can be made without it.';
  const all = text.split(names ? /[\n,;]/ : '\n').map((one) => one.trim());
  const most = names ?? lines ?? Infinity;
  const over = all.filter(Boolean).slice(most);
  return over.length > 0
    ? `Only ${most} ${names ? 'names' : 'lines'} fit. Left over: ${over.join(', ')}.`
    : '';
}
