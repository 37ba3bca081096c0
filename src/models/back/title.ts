import { basename } from 'node:path';

/** A model folder's name without its date and time. */
export function titleOf(dir: string): string {
  const words = basename(dir).split(' ');
  return (words.length > 2 ? words.slice(2) : words).join(' ');
}
