import type { MadeFor } from './book.js';
import { keyOf, refundForPieces, wantedIn, type OrderItem } from './orders.js';
import { choiceIn, saidIn } from './said.js';
import { madeEarlier, type SoldIn } from './sets.js';

/** What items of one kind were made as. */
export interface Kind {
  /** Pieces for each one sold, the last time. */
  each: number;
  /** They were as many the time before, too. */
  isSure: boolean;
  /** The designs of its codes; null: its product's own 3D file. */
  designs: ReadonlySet<string | null>;
}

/** What is remembered of an item with such a choice. */
export type Past = (item: OrderItem, chosen: string, hasFile: boolean) => Kind | undefined;

type Made = Parameters<typeof refundForPieces>[0] & {
  note?: string;
  codes?: readonly string[];
  prints?: SoldIn['prints'];
  file: { madeFor: MadeFor | null; again?: boolean } | null;
};
type Lesson = { item: OrderItem; chosen: string; each: number; designs: (string | null)[] };

/** What the order's file tells of its kinds, where nothing else was in question: "two, please" holds for no other order. */
function lessonsOf(order: Made): Lesson[] {
  const { items, note = '', codes = [], file } = order;
  const made = file?.madeFor;
  const wanted = wantedIn(items);
  const isSame = made?.items.every(({ count }, i) => count === wanted[i]?.qty) && !file?.again;
  if (!made || !isSame || refundForPieces(order) > 0 || saidIn(note, codes)) return [];
  const choices = wanted.map((item) => ({ item, ...choiceIn(item.variations, codes) }));
  if (choices.some(({ typed }) => typed)) return [];
  return choices.flatMap(({ item, chosen }) => {
    const same = choices.filter((one) => keyOf(one.item) === keyOf(item));
    // Its product may have come later.
    const pieces = made.pieces.filter(
      (one) => one.count > 0 && [keyOf(item), item.name].includes(keyOf(one)),
    );
    const designs = pieces.flatMap(({ design }) => (design === undefined ? [] : [design]));
    // Its last file may hold only what broke.
    const most = Math.max(
      pieces.reduce((sum, { count }) => sum + count, 0),
      ...madeEarlier(order, item.productId).flatMap(({ there, sent }) => [there, sent]),
    );
    const each = most / same.reduce((sum, one) => sum + one.item.qty, 0);
    const isClear = each >= 1 && each % 1 === 0 && designs.length === pieces.length;
    return isClear && same.every((one) => one.chosen === chosen) ? { item, chosen, each, designs } : [];
  });
}

/** An order is never changed in place. */
const known = new WeakMap<Made, Lesson[]>();

const TO_WORDS = /personali[sz]|custom|\bnames?\b/i;

/** What the shop's items were made as, so that what the seller has answered once isn't asked again. */
export function madeSoFar(
  orders: readonly Made[],
  isOffering: boolean,
  filaments: readonly string[] = [],
): Past {
  const colors = new Set(filaments.map((color) => color.toLowerCase()));
  const kindOf = (chosen: string) =>
    chosen
      .toLowerCase()
      .split(', ')
      .filter((one) => !colors.has(one))
      .join();
  // Listings of one product may have other pieces each; a listing's title may change.
  const namesOf = ({ sku, listingId, name }: OrderItem, chosen: string) =>
    [sku, listingId, name].filter(Boolean).map((one) => `${one}\n${kindOf(chosen)}`);
  const kinds = new Map<string, Kind>();
  for (const order of orders) {
    if (!known.has(order)) known.set(order, lessonsOf(order));
    for (const { item, chosen, each, designs } of known.get(order)!)
      for (const name of namesOf(item, chosen)) {
        const before = kinds.get(name);
        const isSure = !before || before.each === each;
        kinds.set(name, { each, isSure, designs: new Set([...(before?.designs ?? []), ...designs]) });
      }
  }
  // Who offers nothing personalized sells a product as it is, but for those made by hand to a buyer's words.
  const plain = { each: 1, isSure: true, designs: new Set([null]) };
  return (item, chosen, hasFile) =>
    namesOf(item, chosen)
      .map((name) => kinds.get(name))
      .find(Boolean) ??
    (isOffering || kindOf(chosen) || !hasFile || TO_WORDS.test(item.name) ? undefined : plain);
}
