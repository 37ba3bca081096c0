import type { Fields } from '../../base/core/result.js';

const SECRET = /pass|secret|token|api_?key/i;

/** A maker's settings as they may be kept, without what looks like a secret, such as a Wi-Fi password. */
export function stuKeep(params: Fields): Fields {
  return Object.fromEntries(Object.entries(params).filter(([key]) => !SECRET.test(key)));
}
