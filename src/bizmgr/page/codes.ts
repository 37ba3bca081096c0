import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import type { PersonalizeCalls } from '../../personalize/core/channels.js';
import type { OrderRow } from '../../personalize/core/order_row.js';

/** Matches damaged codes as well, because decoding them returns what is wrong. */
export const ORDER_RE = /^qx ?[\dil|].{3,200}$/i;

export async function decode(code: string): Promise<OrderRow | undefined> {
  const answer = await attempt(calls<PersonalizeCalls>('personalize').decode(code));
  return answer.ok ? answer.rows[0] : undefined;
}
