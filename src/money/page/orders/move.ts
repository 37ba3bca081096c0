import type { Result } from '../../../base/core/result.js';
import { attempt } from '../../../base/page/attempt.js';
import { STEPS, type OrderStatus } from '../../core/orders.js';
import { back, own, reload, ST, worked } from '../state.js';
import { toast } from '../toast.js';

/** The card is at its new place at once, and goes back when the book refuses. */
export async function move(id: string, to: OrderStatus): Promise<void> {
  const mine = { to };
  ST.moved.set(id, mine);
  own.redraw();
  const kept = to === 'shipped' ? await saveTracking(id) : { ok: true as const };
  const answer = kept.ok ? await attempt(back.order_status(id, to)) : kept;
  const over = () => ST.moved.get(id) === mine && ST.moved.delete(id);
  if (!worked(answer)) {
    over();
    return own.redraw();
  }
  if (ST.work.get(id)?.is !== 'busy') ST.work.delete(id);
  if (answer.low.length > 0) toast(`Running low: ${answer.low.map(({ name }) => name).join(', ')}`, 'warn');
  else toast(`Moved to ${STEPS[to].word}.`);
  await reload();
  over();
  own.redraw();
}

/** The number that is typed in the order's panel goes with the parcel, whichever button sends it. */
export async function saveTracking(id: string): Promise<Result> {
  const tracking = ST.tracking.get(id);
  if (tracking === undefined) return { ok: true };
  const answer = await attempt(back.order_save({ id, tracking }));
  if (answer.ok && ST.tracking.get(id) === tracking) ST.tracking.delete(id);
  return answer;
}
