import { fields } from '../../base/core/read.js';

/** A refused update is looked at again after a day, not every hour: it is a large download. */
const REFUSE_MS = 24 * 60 * 60 * 1000;
const MOST = 20;

/** Version and digest of a refused installer, and until when it stays refused. */
export type Refusals = Record<string, number>;

const nameOf = (version: string, sha512: string) => `${version}|${sha512}`;

/** A time too far ahead was written before the clock was set back: it doesn't count. */
export function refusedRecently(kept: unknown, version: string, sha512: string, now: number): boolean {
  const until = fields(kept)[nameOf(version, sha512)];
  return typeof until === 'number' && until > now && until <= now + REFUSE_MS;
}

export function rememberRefusal(kept: unknown, version: string, sha512: string, now: number): Refusals {
  const name = nameOf(version, sha512);
  const still = Object.entries(fields(kept)).filter(
    (entry): entry is [string, number] => entry[0] !== name && typeof entry[1] === 'number' && entry[1] > now,
  );
  return Object.fromEntries([...still.slice(1 - MOST), [name, now + REFUSE_MS]]);
}
