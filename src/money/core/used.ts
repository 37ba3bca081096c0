import { fields, list } from '../../base/core/read.js';
import type { PlateState, TakenLine } from './book.js';
import { isFinished, isStep } from './orders.js';

/** Its print is over, and nobody has seen it end well. */
export const isBrokenOff = (state: PlateState): boolean =>
  state === 'stopped' || state === 'failed' || state === 'unknown';

/**
 * All that an order has of the stock: what it needed, and what was printed for it in vain. A print that the seller finds
 * good, or keeps by finishing the order, wasn't in vain. Also for orders as another computer sent them.
 */
export function usedBy(order: object): TakenLine[] {
  const { taken, lost, file, status } = fields(order);
  const { plates, again } = fields(file);
  const needed = list(taken) as TakenLine[];
  const isKept = isStep(status) && isFinished(status) && !again && needed.length > 0;
  const good = new Set(
    list(plates)
      .map(fields)
      .filter(({ state }) => state === 'printed' || (isKept && isBrokenOff(state as PlateState)))
      .map(({ print }) => print),
  );
  const wasted = Object.entries(fields(lost)).filter(([print]) => !good.has(print));
  return [...needed, ...wasted.flatMap(([, lines]) => list(lines) as TakenLine[])];
}
