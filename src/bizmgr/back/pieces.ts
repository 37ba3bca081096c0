import type { OrderSummary } from '../../money/core/orders.js';
import type { OrderPiece, PieceFile } from '../core/channels.js';

/**
 * What the print file of an order has to hold. Null when some of it isn't the manager's to make: an item without a
 * buyer's code.
 */
export function piecesOf(
  { items, codes }: Pick<OrderSummary, 'items' | 'codes'>,
  fileOf: (code: string) => PieceFile | null,
): OrderPiece[] | null {
  // What the buyer wrote into the note belongs to the only item.
  const all = items.length === 1 ? [{ ...items[0]!, codes }] : items;
  const pieces = all.flatMap((item) =>
    item.codes.map((code) => {
      const file = fileOf(code);
      return file && { ...file, name: item.name, count: item.codes.length === 1 ? item.qty : 1 };
    }),
  );
  const whole = pieces.filter((piece) => piece !== null);
  return whole.length === pieces.length && all.every((item) => item.codes.length > 0) ? whole : null;
}
