import { text } from '../../base/core/read.js';
import { UNSEEN } from '../../base/core/unseen.js';

/** A name as notices and lists show it. */
export function cleanName(value: unknown, most = 40): string {
  return text(value)
    .replace(/\s+/g, ' ')
    .replace(UNSEEN, '')
    .replace(/[<>`]/g, '')
    .replace(/ +/g, ' ')
    .trim()
    .slice(0, most);
}

/** A webcam as the settings name it: systems call them by long names. */
export const webcamName = (value: unknown): string => cleanName(value, 120);
