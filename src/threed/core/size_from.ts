interface WantedSize {
  mm: number;
  /** What the millimetres measure: the height, or the longest side. */
  fit: 'height' | 'longest';
  /** The task named a size. */
  said: boolean;
}

const UNITS: [RegExp, number][] = [
  [/^m/, 1],
  [/^c/, 10],
  [/^(i|")/, 25.4],
];
const SIZE =
  /(?<!\d)(\d{1,9}(?:\.\d{1,9})?)\s{0,9}(mm\b|millimet(?:er|re)s?\b|cm\b|centimet(?:er|re)s?\b|in\b|inch(?:es)?\b|")(?:\s*(tall|high|height|wide|long|across)\b)?/i;

/** The size that a task asks for: "make it 120 mm tall". */
export function sizeFrom(task: string): WantedSize {
  const found = SIZE.exec(task);
  if (!found) return { mm: 100, fit: 'height', said: false };
  const [, number, unit, word = ''] = found;
  const mm = Number(number) * UNITS.find(([one]) => one.test(unit!.toLowerCase()))![1];
  return {
    mm: Math.min(Math.max(Math.round(mm * 10) / 10, 5), 500),
    fit: /^(wide|long|across)$/i.test(word) ? 'longest' : 'height',
    said: true,
  };
}
