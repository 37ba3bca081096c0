/** Digits and letters without those that are easily misread: I, L, O and U. */
const CHARACTERS = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const LENGTH = 24;

/** Makes a code of 24 random characters and a check character, which reveals typing mistakes. */
export function makeCode(random: ArrayLike<number>): string {
  const characters = Array.from({ length: LENGTH }, (_, i) => CHARACTERS[random[i]! & 31]).join('');
  return characters + check(characters);
}

/** Turns what a person typed into the code as it is stored. Null if it can't be a sync code. */
export function readCode(typed: string): string | null {
  const code = typed
    .toUpperCase()
    // A code that was copied from a message may have other dashes, quotes or a period.
    .replace(/[^\p{L}\p{N}]/gu, '')
    .replace(/O/g, '0')
    .replace(/[IL]/g, '1');
  const characters = code.slice(0, LENGTH);
  if (code.length !== LENGTH + 1 || [...code].some((character) => !CHARACTERS.includes(character)))
    return null;
  return code === characters + check(characters) ? code : null;
}

export function showCode(code: string): string {
  return (code.match(/.{1,5}/g) ?? []).join('-');
}

/** All weights are odd, so any single wrong character changes the result. */
function check(characters: string): string {
  return CHARACTERS[
    [...characters].reduce((sum, character, i) => sum + CHARACTERS.indexOf(character) * (2 * i + 1), 0) & 31
  ]!;
}
