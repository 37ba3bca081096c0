import { fields, list } from '../../base/core/read.js';

/**
 * Returns when the seller typed a field of an order, the last time at the end. Returns `[0]` if the time isn't known.
 * That's always so for the status, which only `byHand` notes.
 */
export function editTimes(order: object, field: string): number[] {
  const { written, byHand } = fields(order);
  const times = list(fields(written)[field]).map(Number);
  return times.length === 0 && list(byHand).includes(field) ? [0] : times;
}

interface Written {
  written?: Record<string, number[]>;
  doubts?: Record<string, unknown>;
}

/** Returns the order after the seller has typed these fields. Typing a field also settles the doubts about it. */
export function withEdits<O extends Written>(order: O, names: readonly string[], now: number): O {
  if (names.length === 0) return order;
  const written = { ...order.written };
  const doubts = { ...order.doubts };
  for (const field of names) {
    const times = editTimes(order, field);
    written[field] = [...times, Math.max(now, (times.at(-1) ?? 0) + 1)];
    for (const doubt of Object.keys(doubts)) if (doubt.startsWith(`${field} `)) doubts[doubt] = '';
  }
  return { ...order, written, ...(order.doubts && { doubts }) };
}
