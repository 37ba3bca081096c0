import { fields, list, text } from '../../base/core/read.js';
import type { Plate } from './book.js';
import { isFinished, isStep, type StockLine } from './orders.js';
import { isRemoved } from './removed.js';

/** The entry for finishing an order: what it took beyond what was printed for it. */
export const FINISHING = 'finishing';

/**
 * Of a gram and of a piece, so that what thousands of orders took still adds up: a candle may take 0.125 of a part that is
 * counted in kilos.
 */
export const thousandths = (n: number): number => Math.round(n * 1000 + 1e-6) / 1000;

/** What a plate's last print is called in its order's entries; where only the seller told of one, the plate speaks for it. */
export const printOf = ({ id, print }: Pick<Plate, 'id' | 'print'>): string => print ?? id;

/** The prints of a plate that nobody has heard the end of, on whichever computer. */
export const goingOf = (
  plate: Pick<Plate, 'id' | 'state' | 'print' | 'alsoPrints'>,
  used: object,
): string[] =>
  [...(plate.state === 'printing' ? [printOf(plate)] : []), ...(plate.alsoPrints ?? [])].filter(
    (print) => !(print in used),
  );

/** What an order took from stock, by what took it. These functions read orders also as another computer sent them. */
export const entriesOf = (order: object): Record<string, StockLine[]> =>
  fields(fields(order).used) as Record<string, StockLine[]>;

export const usedBy = (order: object): StockLine[] => Object.values(entriesOf(order)).flat();

/** What the last print of each of its plates took, failed ones too: an order needs that much less when it is finished. */
export function usedByPlates(order: object): StockLine[] {
  const plates = list(fields(fields(order).file).plates) as Plate[];
  return plates.flatMap((plate) => (!plate.extra && entriesOf(order)[printOf(plate)]) || []);
}

/** Whether it has taken all that it needs: not while it is printed once more, though it was sent before. */
export function isDone(order: object): boolean {
  const { status, file } = fields(order);
  return isStep(status) && isFinished(status) && fields(file).again !== true && !isRemoved(order);
}

/** What the entry for finishing an order was worked out from: it holds for as long as this is the same. */
export const basisOf = (order: object): string =>
  [
    ...list(fields(order).items).map((item) => `${text(fields(item).productId)} ${Number(fields(item).qty)}`),
    ...usedByPlates(order).map(({ id, amount }) => `${id} ${amount}`),
  ].join();

/** The order with nothing but what was printed, as long as it isn't finished, or has to be anew. */
export function unfinished<O extends object>(order: O): O {
  const { [FINISHING]: _, ...used } = entriesOf(order);
  return { ...order, used };
}
