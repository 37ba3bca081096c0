import type { Result } from '../../../base/core/result.js';
import { attempt } from '../../../base/page/attempt.js';
import { STEPS, type OrderStatus } from '../../core/orders.js';
import { back, own, reload, ST, succeeded } from '../state.js';
import { toast } from '../toast.js';

/** Moves an order to another step. Its card moves immediately, and returns if the change can't be saved. */
export async function move(id: string, to: OrderStatus): Promise<void> {
  const thisMove = { to };
  ST.moved.set(id, thisMove);
  own.redraw();
  const saved = to === 'shipped' ? await saveTracking(id) : { ok: true as const };
  const answer = saved.ok ? await attempt(back.order_status(id, to)) : saved;
  const endMove = () => ST.moved.get(id) === thisMove && ST.moved.delete(id);
  if (!succeeded(answer)) {
    endMove();
    return own.redraw();
  }
  if (ST.work.get(id)?.is !== 'busy') ST.work.delete(id);
  if (answer.low.length > 0) toast(`Running low: ${answer.low.map(({ name }) => name).join(', ')}`, 'warn');
  else toast(`Moved to ${STEPS[to].word}.`);
  await reload();
  endMove();
  own.redraw();
}

/**
 * Saves the tracking number that is typed in the order's panel. Every way of marking an order as shipped calls this,
 * so that the number isn't lost.
 */
export async function saveTracking(id: string): Promise<Result> {
  const tracking = ST.tracking.get(id);
  if (tracking === undefined) return { ok: true };
  const answer = await attempt(back.order_save({ id, tracking }));
  if (answer.ok && ST.tracking.get(id) === tracking) ST.tracking.delete(id);
  return answer;
}
