import type { Fields } from '../../base/core/result.js';

const SECRET = /pass|secret|token|api_?key/i;

/**
 * The settings of a 3D Studio maker that may be saved. Anything that looks like a secret, such as a Wi-Fi
 * password, is left out.
 */
export function stuKeep(params: Fields): Fields {
  return Object.fromEntries(Object.entries(params).filter(([key]) => !SECRET.test(key)));
}
