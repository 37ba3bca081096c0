import type { StandingCode } from '../../personalize/core/order_row.js';
import { saidIn } from '../../personalize/core/small_talk.js';
import type { OrderFile } from './book.js';
import { keyOf, refundForPieces, wantedIn, type OrderItem } from './orders.js';
import { choiceIn, designFor } from './said.js';
import { madeEarlier, setsOf } from './counts.js';

/** What items of one kind were made as. */
export interface Kind {
  /** Pieces for each one sold, the last time. */
  each: number;
  /** They were as many the time before, too. */
  isSure: boolean;
  /** The designs of its codes, also as `designFor` calls them; null: its product's own 3D file. */
  designs: ReadonlySet<string | null>;
  /** Only other kinds were made from that design of the code's offer: another offer's may have the same name. */
  isOther?: (code: string, design: string) => boolean;
}

/** What is remembered of an item with such a choice. */
export type Past = (item: OrderItem, chosen: string, hasFile: boolean) => Kind | undefined;

type Made = Parameters<typeof refundForPieces>[0] & {
  note?: string;
  codes?: readonly string[];
  file: Pick<OrderFile, 'madeFor' | 'again' | 'earlier'> | null;
};
type Lesson = { item: OrderItem; chosen: string; each: number; designs: (string | null)[]; from: string[] };

/** A code's design with the mark of its offer, which stands behind "QX1". */
const offered = (code: string, design: string): string =>
  `${/^\w+\W+(\w+)/.exec(code)?.[1]?.toUpperCase()} ${design}`;

/** What the order's file tells of its kinds, where nothing else was in question: "two, please" holds for no other order. */
function lessonsOf(order: Made, read: (code: string) => StandingCode[]): Lesson[] {
  const { items, note = '', codes = [], file } = order;
  const made = file?.madeFor;
  const wanted = wantedIn(items);
  const isSame = made?.items.every(({ count }, i) => count === wanted[i]?.qty);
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
    const picked = pieces
      .flatMap(({ code, design }) => (code && design ? read(code) : []))
      .map((code) => {
        // Of several colors nobody knows which code is for which, unless it stands in the item's own text.
        if (same.length > 1 && !item.codes.includes(code.code)) return designFor(chosen, code);
        // One in the color of another item may have been swapped with that one's.
        const isInColor = same.some(
          (one) => designFor(one.item.variations, { ...code, size: '' }) === code.design,
        );
        return designFor(item.variations, isInColor ? { ...code, colors: [] } : code, true);
      });
    const now = pieces.reduce((sum, { count }) => sum + count, 0);
    // A later file holds what broke, or some for a market. Only a parcel tells for sure what was in the first one, or a choice
    // such as "Set of 3"; unless it is both files together that are three: the first may have been half printed.
    const [first, ...later] = madeEarlier(order, item.productId);
    const sold = same.map((one) => one.item);
    const isSet = first?.sent === 0 && setsOf(sold, [first.made]) && !setsOf(sold, [first.made + now]);
    const before = isSet ? first.made : later.length === 0 && first?.sent;
    const all = first || file.again ? before : now;
    const each = Number(all) / same.reduce((sum, one) => sum + one.item.qty, 0);
    const isClear = each >= 1 && each % 1 === 0 && pieces.length > 0 && designs.length === pieces.length;
    const from = pieces.flatMap(({ code, design }) => (code && design ? offered(code, design) : []));
    return isClear && same.every((one) => one.chosen === chosen)
      ? { item, chosen, each, designs: [...designs, ...picked], from }
      : [];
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
  read: (code: string) => StandingCode[] = () => [],
): Past {
  const colors = new Set(filaments.map((color) => color.toLowerCase()));
  const choicesIn = (chosen: string) => chosen.toLowerCase().split(', ').filter(Boolean);
  const shapesIn = (chosen: string) => choicesIn(chosen).filter((one) => !colors.has(one));
  // Listings of one product may have other pieces each; a listing's title may change.
  const soldAs = ({ sku, listingId, name }: OrderItem) => [sku, listingId, name].filter(Boolean);
  /** How many of a listing's choices were no filament: where "Lily" was sold, "Rose" is another flower. */
  const shaped = new Set<string>();
  const namesOf = (item: OrderItem, chosen: string) =>
    soldAs(item).map((one) => {
      const all = choicesIn(chosen);
      return `${one}\n${(shaped.has(`${one}\n${all.length}`) ? all : shapesIn(chosen)).join()}`;
    });
  const kinds = new Map<string, Kind>();
  const homes = new Map<string, Set<string>>();
  for (const order of orders) {
    if (!known.has(order)) known.set(order, lessonsOf(order, read));
    for (const { item, chosen, each, designs, from } of known.get(order)!) {
      const shapes = shapesIn(chosen).length;
      for (const one of soldAs(item)) if (shapes > 0) shaped.add(`${one}\n${shapes}`);
      for (const name of namesOf(item, chosen)) {
        const before = kinds.get(name);
        for (const one of from) homes.set(one, (homes.get(one) ?? new Set()).add(name));
        kinds.set(name, {
          each,
          isSure: !before || before.each === each,
          designs: new Set([...(before?.designs ?? []), ...designs]),
          isOther: (code, design) => homes.get(offered(code, design))?.has(name) === false,
        });
      }
    }
  }
  // Who offers nothing personalized sells a product as it is, but for those made by hand to a buyer's words.
  const plain = { each: 1, isSure: true, designs: new Set([null]) };
  return (item, chosen, hasFile) => {
    const names = namesOf(item, chosen);
    const isShaped = names.some((name) => !name.endsWith('\n'));
    const isPlain = !isOffering && !isShaped && hasFile && !TO_WORDS.test(item.name);
    return names.map((name) => kinds.get(name)).find(Boolean) ?? (isPlain ? plain : undefined);
  };
}
