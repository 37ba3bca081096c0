import { fields } from '../../base/core/read.js';

/**
 * A refused update is tried again after a day. Every hour would be too often, because each try may be a large
 * download.
 */
const REFUSE_MS = 24 * 60 * 60 * 1000;
const MOST = 20;

/** Until when each installer is refused, by its version and SHA-512. */
export type Refusals = Record<string, number>;

const keyOf = (version: string, sha512: string) => `${version}|${sha512}`;

/**
 * Whether the installer was refused within the last day. A time further ahead doesn't count, because it was saved
 * before the clock was set back.
 */
export function refusedRecently(kept: unknown, version: string, sha512: string, now: number): boolean {
  const until = fields(kept)[keyOf(version, sha512)];
  return typeof until === 'number' && until > now && until <= now + REFUSE_MS;
}

export function rememberRefusal(kept: unknown, version: string, sha512: string, now: number): Refusals {
  const name = keyOf(version, sha512);
  const current = Object.entries(fields(kept)).filter(
    (entry): entry is [string, number] => entry[0] !== name && typeof entry[1] === 'number' && entry[1] > now,
  );
  return Object.fromEntries([...current.slice(1 - MOST), [name, now + REFUSE_MS]]);
}
