import { kit } from '../helpers.js';

/** Returns the first entries of a comma-separated list. The others are named in a warning. */
export function entries(list: string, most: number): string[] {
  const entered = list
    .split(',')
    .map((entry) => entry.trim())
    .filter((entry) => entry !== '');
  kit.notes.push({ smallestPiece: Infinity, over: entered.slice(most) });
  return entered.slice(0, most);
}
