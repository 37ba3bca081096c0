import { fields, list } from '../../base/core/read.js';

/** When the seller wrote a field of an order, the last time at the end. Of a step only `byHand` tells that they did. */
export function timesOf(order: object, field: string): number[] {
  const { written, byHand } = fields(order);
  const times = list(fields(written)[field]).map(Number);
  return times.length === 0 && list(byHand).includes(field) ? [0] : times;
}

interface Written {
  written?: Record<string, number[]>;
  doubts?: Record<string, string>;
}

/** The order with fields that the seller has just written. Who writes one anew has decided about it. */
export function wrote<O extends Written>(order: O, names: readonly string[], now: number): O {
  if (names.length === 0) return order;
  const written = { ...order.written };
  const doubts = { ...order.doubts };
  for (const field of names) {
    const times = timesOf(order, field);
    written[field] = [...times, Math.max(now, (times.at(-1) ?? 0) + 1)];
    for (const doubt of Object.keys(doubts)) if (doubt.startsWith(`${field} `)) doubts[doubt] = '';
  }
  return { ...order, written, ...(order.doubts && { doubts }) };
}
