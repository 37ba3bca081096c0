import { verify, type KeyLike } from 'node:crypto';
import { isRecord } from '../../base/core/result.js';
import { isNewer } from '../core/offer.js';

const VERSION = /^\d{1,4}\.\d{1,4}\.\d{1,6}$/;

interface Installable {
  /** The maker's signature list, as it came from the web site. */
  list: unknown;
  /** The installer's SHA-512 in Base64. */
  sha512: string;
  version: string;
  /** The version that runs now. */
  current: string;
  publicKey: KeyLike;
}

/**
 * Returns why an update may not be installed, or null if it may. The maker also signs the version, so an old
 * installer can't be offered as a new version.
 */
export function verifyUpdate({ list, sha512, version, current, publicKey }: Installable): string | null {
  if (!Array.isArray(list)) return 'no signature list';
  if (!sha512) return 'no installer hash';
  if (!VERSION.test(version)) return 'the update has no valid version';
  if (!isNewer(version, current)) return `the update (${version}) isn't newer than this version (${current})`;
  const signed = Buffer.from(`plm-update2|${version}|${sha512}`);
  const isValid = (entry: unknown) =>
    isRecord(entry) &&
    entry.sha512 === sha512 &&
    entry.version === version &&
    typeof entry.sig2 === 'string' &&
    verify(null, signed, publicKey, Buffer.from(entry.sig2, 'base64'));
  return list.some(isValid) ? null : "the update isn't signed with the Pelmora update key for this version";
}
