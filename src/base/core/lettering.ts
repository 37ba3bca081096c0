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
