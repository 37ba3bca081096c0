import { fields, list, text } from '../../../base/core/read.js';
import type { Fields } from '../../../base/core/result.js';
import { endingOf, type Ending } from '../ending.js';

/**
 * Returns how an answer in Google's native format ended. With a `blockReason`, Google's content rules refused the
 * request itself.
 */
export function geminiEnding({ candidates, promptFeedback }: Fields): Ending {
  if (text(fields(promptFeedback).blockReason)) return 'declined';
  return endingOf(fields(list(candidates)[0]).finishReason);
}
