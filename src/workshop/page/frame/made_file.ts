import type { VNode } from 'preact';
import type { Result } from '../../../base/core/result.js';
import { attempt } from '../../../base/page/attempt.js';
import { fileRow, press } from '../../../base/page/kit/drawn.js';
import { say } from '../state.js';

/** A file that was made from the model, as a line of a `ul.files`. `by` opens it or shows its folder. */
export function madeFileRow(
  { token, name }: { token: string; name: string },
  by: Record<'open' | 'show', (token: string) => Promise<Result>>,
): VNode {
  const ask = async (what: 'open' | 'show') => {
    const answer = await attempt(by[what](token));
    if (!answer.ok) say(answer.error, true);
  };
  return fileRow(
    name.split('.').at(-1)!,
    name,
    press('Open', () => ask('open'), 'small'),
    press('Show', () => ask('show'), 'small quiet'),
  );
}
