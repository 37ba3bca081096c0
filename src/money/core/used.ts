import { fields, list, text } from '../../base/core/read.js';
import type { Plate } from './book.js';
import { isAgain } from './plate_id.js';
import { isRemoved } from './removed.js';
import type { TakenLine } from './sets.js';

/**
 * Of a gram and of a piece, so that what thousands of orders took still adds up: a candle may take 0.125 of a part that is
 * counted in kilos.
 */
export const thousandths = (n: number): number => Math.round(n * 1000 + 1e-6) / 1000;

/** What a plate's last print is called in its order's record; where only the seller told of one, the plate speaks for it. */
export const printOf = ({ id, print }: Pick<Plate, 'id' | 'print'>): string => print ?? id;

/** The prints of a plate that nobody has heard the end of, on whichever computer. */
export const goingOf = (
  plate: Pick<Plate, 'id' | 'state' | 'print' | 'alsoPrints'>,
  { prints }: { prints?: unknown },
): string[] =>
  [...(plate.state === 'printing' ? [printOf(plate)] : []), ...(plate.alsoPrints ?? [])].filter(
    (print) => !(print in fields(prints)),
  );

/** What the pieces that an order has now were made of, as far as they are. */
export function madeFrom(order: object): TakenLine[] {
  const { taken, prints, file } = fields(order);
  const plates = list(fields(file).plates) as Plate[];
  const printed = plates.flatMap((plate) => list(fields(prints)[printOf(plate)]));
  return (list(taken).length > 0 ? list(taken) : printed) as TakenLine[];
}

/**
 * All that an order has of the stock: what it needed, and what prints took beside that. While it isn't finished, or when it
 * was removed, that is all that was printed. Who finishes it keeps its plates as they are, failed ones too: they are part of
 * what it needed. Also for orders as another computer sent them.
 */
export function usedBy(order: object): TakenLine[] {
  const { taken, prints, file } = fields(order);
  const needed = isRemoved(order) ? [] : (list(taken) as TakenLine[]);
  const plates = list(fields(file).plates).map((plate) => fields(plate) as unknown as Plate);
  const own = needed.length > 0 ? plates.filter(({ extra }) => !extra).map(printOf) : [];
  const beside = Object.entries(fields(prints)).filter(
    // The seller took back that it was printed.
    ([print]) => !own.includes(print) && !plates.some(({ id }) => isAgain(text(id), print)),
  );
  return [...needed, ...beside.flatMap(([, lines]) => list(lines) as TakenLine[])];
}
