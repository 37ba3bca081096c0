import { createHash } from 'node:crypto';
import { validFamily } from '../core/family.js';

const ALPHABET = '0123456789abcdefghjkmnpqrstvwxyz';

/**
 * Returns Windows' short id for a publisher: the first 64 bits of its hash and a 0, written as 13 groups of five
 * bits.
 */
export function publisherId(publisher: string): string {
  const hash = createHash('sha256').update(Buffer.from(publisher, 'utf16le')).digest();
  const bits = `${hash.readBigUInt64BE().toString(2).padStart(64, '0')}0`;
  return bits.replace(/.{5}/g, (group) => ALPHABET[Number.parseInt(group, 2)]!);
}

/** Returns the package family for the identity in a package's manifest, or null if it isn't valid. */
export function familyFromIdentity(identityName: string, publisher: string): string | null {
  const family = `${identityName}_${publisherId(publisher)}`;
  return publisher.startsWith('CN=') && validFamily(family) ? family : null;
}
