import { plainDigits, readAmount } from '../../base/core/amount.js';

interface WantedSize {
  mm: number;
  /** Whether `mm` is the height or the longest side. */
  fit: 'height' | 'longest';
  /** The task mentions a size. If it doesn't, `mm` is the default. */
  said: boolean;
}

const UNITS: [RegExp, number][] = [
  [/^m/, 1],
  [/^c/, 10],
  [/^./, 25.4],
];
const NUMBER = String.raw`(?:\d{1,3}[ -])?\d{1,2}/\d{1,2}|\d{1,9}(?:[.,]\d{1,9})?(?: ?[¼-¾⅐-⅞])?`;
const UNIT = String.raw`(?:mm|millimet(?:er|re)s?|cm|centimet(?:er|re)s?|in|inch(?:es)?)\b|["”″]`;
const SIZE = new RegExp(
  String.raw`(?<!\d[.,/]?)(${NUMBER})(?:\s{0,9}|-(?!in\b))(${UNIT})(?:[\s-]*(tall|high|height|wide|long|across)\b)?`,
  'gi',
);

/** Returns the size that a task asks for, such as "make it 120 mm tall". */
export function sizeFrom(asked: string): WantedSize {
  const task = plainDigits(asked);
  const isQuoted = (end: number) => {
    const before = task.slice(0, end);
    // A single quotation mark after a letter or digit is an apostrophe, or means feet.
    return (before.match(/["“”„«»]/g)?.length ?? 0) % 2 === 1 || /(?<!\w)['‘][^'’]*$/.test(before);
  };
  const sizes = [...task.matchAll(SIZE)];
  // Prefer a size outside of quotation marks, because a quoted one may be lettering for a sign. If there is none, the
  // whole request may be a quote. Then `"` doesn't count as inches, because it may end a quote such as "Mia 7".
  const found =
    sizes.find(({ index }) => !isQuoted(index)) ?? sizes.find(({ 2: unit }) => !/["”]/.test(unit!));
  if (!found) return { mm: 100, fit: 'height', said: false };
  const [, number, unit, word = ''] = found;
  const mm = readAmount(number!, 'mm')! * UNITS.find(([one]) => one.test(unit!.toLowerCase()))![1];
  return {
    mm: Math.min(Math.max(Math.round(mm * 10) / 10, 5), 500),
    fit: /^(wide|long|across)$/i.test(word) ? 'longest' : 'height',
    said: true,
  };
}
