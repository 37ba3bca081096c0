import { fields, list, text } from '../../../base/core/read.js';
import type { Fields } from '../../../base/core/result.js';
import { endingOf, type Ending } from '../ending.js';

/** How an answer of Google's own format ended. Its rules may also not have let the request in. */
export function geminiEnding({ candidates, promptFeedback }: Fields): Ending {
  if (text(fields(promptFeedback).blockReason)) return 'declined';
  return endingOf(fields(list(candidates)[0]).finishReason);
}
