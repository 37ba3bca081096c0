import { fields, list } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import { fnv1a } from '../../personalize/core/text.js';
import type { OrderFile, Plate, ShopBook, ShopOrder } from './book.js';

type Asking = Pick<ShopOrder, 'items' | 'codes' | 'note'>;

/** What decides which pieces an order's file holds, to be compared with what it was when the file was made. */
export function askedFor({ items, codes, note }: Asking): string {
  const lines = items.map(({ qty, productId, variations }) =>
    [qty, productId, ...namesIn(variations)].join(),
  );
  return fnv1a(JSON.stringify([lines.sort(), codes, namesIn(note)])).toString(36);
}

/** Buyers' codes as they stand there, and "2x" before one. */
const namesIn = (text: string): string[] =>
  (/qx ?[\dil|]/i.test(text) && text.match(/qx ?[\dil|]\S*|\d+ ?[x×]/gi)) || [];

/** Codes or items were changed since the file was made. */
export const isOutdated = ({ file, ...order }: Asking & Pick<ShopOrder, 'file'>): boolean =>
  Boolean(file?.madeFor) && file!.madeFor !== askedFor(order);

export const isPrinted = ({ plates }: OrderFile): boolean => plates.every(({ state }) => state === 'printed');

/** The first plate that is neither printed nor being printed. */
export const nextPlate = (file: OrderFile | null): Plate | undefined =>
  file?.plates.find(({ state }) => state !== 'printed' && state !== 'printing');

/** The print file as one of two computers has it, with what the other one has seen printed. */
export function joinedFile(file: unknown, other: unknown): unknown {
  const plates = (of: unknown) => list(fields(of).plates).map(fields);
  const printed = plates(other).flatMap(({ id, state }) => (state === 'printed' ? [id] : []));
  if (printed.length === 0 || !isRecord(file)) return file;
  return {
    ...file,
    plates: plates(file).map((plate) =>
      printed.includes(plate.id) ? { ...plate, state: 'printed' } : plate,
    ),
  };
}

/** The material that a product is mostly made of; empty where its recipe doesn't tell. */
export function materialOf(
  productId: string | null,
  { products, spools }: Pick<ShopBook, 'products' | 'spools'>,
): string {
  const lines = products.find(({ id }) => id === productId)?.recipe.colors ?? [];
  const [most] = lines.toSorted((a, b) => b.grams - a.grams);
  const material = spools.find(({ id }) => id === most?.spool)?.material;
  return material && material !== 'Other' ? material : '';
}
