/** Without the letters that look like digits, or like each other. */
const SIGNS = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const LENGTH = 24;

/** A code from random numbers (of any size): 24 signs of 5 bits and one that tells a typing mistake. */
export function makeCode(random: ArrayLike<number>): string {
  const signs = Array.from({ length: LENGTH }, (_, i) => SIGNS[random[i]! & 31]).join('');
  return signs + check(signs);
}

/** The code as it is kept, from what a person typed; null when it can't be one. */
export function readCode(typed: string): string | null {
  const code = typed
    .toUpperCase()
    // Copied from a message, it may bring other dashes, quotes or a full stop.
    .replace(/[^\p{L}\p{N}]/gu, '')
    .replace(/O/g, '0')
    .replace(/[IL]/g, '1');
  const signs = code.slice(0, LENGTH);
  if (code.length !== LENGTH + 1 || [...code].some((sign) => !SIGNS.includes(sign))) return null;
  return code === signs + check(signs) ? code : null;
}

export function showCode(code: string): string {
  return (code.match(/.{1,5}/g) ?? []).join('-');
}

/** Odd weights: no single wrong sign goes unnoticed. */
function check(signs: string): string {
  return SIGNS[[...signs].reduce((sum, sign, i) => sum + SIGNS.indexOf(sign) * (2 * i + 1), 0) & 31]!;
}
