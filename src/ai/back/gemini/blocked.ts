import { fields, list, text } from '../../../base/core/read.js';
import type { Fields } from '../../../base/core/result.js';

/** Google's own rules kept the answer back, or didn't let the request in. */
export function wasBlocked({ candidates, promptFeedback }: Fields): boolean {
  const { finishReason } = fields(list(candidates)[0]);
  return (
    text(fields(promptFeedback).blockReason) !== '' ||
    /safety|prohibited|block|recitation|spii|image_other/i.test(text(finishReason))
  );
}
