import { kit } from '../helpers.js';

/** The first entries of a list that a customer typed with commas. The others are named in a warning. */
export function entries(list: string, most: number): string[] {
  const all = list
    .split(',')
    .map((entry) => entry.trim())
    .filter((entry) => entry !== '');
  kit.notes.push({ least: Infinity, over: all.slice(most) });
  return all.slice(0, most);
}
