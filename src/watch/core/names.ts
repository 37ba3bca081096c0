import { text } from '../../base/core/read.js';
import { UNSEEN } from '../../base/core/unseen.js';

export function cleanName(value: unknown, most = 40): string {
  return text(value)
    .replace(/\s+/g, ' ')
    .replace(UNSEEN, '')
    .replace(/[<>`]/g, '')
    .replace(/ +/g, ' ')
    .trim()
    .slice(0, most);
}

/** Webcams may keep more characters, because systems give them long names. */
export const webcamName = (value: unknown): string => cleanName(value, 120);
