import type { ShopBook } from './book.js';
import type { Currency } from './moneycalc.js';

/**
 * The version in which each member of a record, and each value that it may have, was added to the book. Only those
 * after version 35 are listed.
 *
 * A new member doesn't compile without a line here. Its version is the highest number so far plus 1, even if that
 * number isn't released yet. An earlier Pelmora doesn't know the member: it would drop it, and sync the book without
 * it. The new version makes it leave the book alone.
 */
const SINCE: Record<Exclude<MemberOrValue, InVersion35>, number> = {
  'doubts.otherValue': 36,
  'plates.color': 37,
  'settings.changesFilament': 38,
};

/** The version of the shop's book that this Pelmora writes. */
export const BOOK_VERSION = Math.max(35, ...Object.values<number>(SINCE));

/**
 * All members and values, such as "spools.brand" and "material.PLA". Removed orders have the same members as the
 * others.
 */
type MemberOrValue = MembersIn<Omit<ShopBook, 'removed'>, 'book'> | `currency.${Currency}`;
type MembersIn<T, Name extends string> = T extends string
  ? string extends T
    ? never
    : `${Name}.${T}`
  : T extends readonly (infer One)[]
    ? MembersIn<One, Name>
    : T extends object
      ? string extends keyof T
        ? MembersIn<T[keyof T], Name>
        : { [K in keyof T & string]-?: `${Name}.${K}` | MembersIn<T[K], K> }[keyof T & string]
      : never;

type WordsIn<T extends string> = T extends `${infer One} ${infer More}` ? One | WordsIn<More> : T;
type InVersion35 = { [Name in keyof Version35]: `${Name}.${WordsIn<Version35[Name]>}` }[keyof Version35];

/**
 * The members and values of version 35. Never change this list. No Pelmora made books of versions 5 to 34, but sync has
 * saved some (see `usedStockTaken`).
 */
interface Version35 {
  book: 'alerted fees gone orders packaging parts products settings spools v';
  byHand: 'date discount items note shipping status tax';
  colors: 'grams spool';
  currency: 'AUD CAD EUR GBP NZD USD';
  etsy: 'bigShop checked conversionPct convert listing note offsiteBigPct offsiteCap offsitePct processingFixed processingPct transaction';
  earlier: 'id pieces';
  fees: 'etsy other tiktok';
  file: 'again begun earlier madeFor plates';
  gone: 'id like material on price';
  history: 'also at file s';
  items: 'canceled codes count file listingId name names productId qty sku total unit variations';
  kind: 'packaging parts spools';
  madeFor: 'items note pieces';
  material: 'ABS ASA Other PETG PLA Resin TPU';
  orders: 'added buyer byHand cameIn codes currency date discount discountTyped doubts feesOverride file forgone giftWrap history id items note offsite printState printer processingActual ref refunded shippedOn shipping soldFor source status tax tracking used written';
  other: 'checked fixed note pct';
  packaging: 'id lowAt name qty refills unitCost';
  parts: 'id lowAt name qty refills unitCost';
  pieces: 'code count design made name productId sent';
  plates: 'alsoPrints colored extra grams id material name print seconds sliced state stl unseen';
  printState: 'at problem progress state';
  products: 'created id match model modelName name nameOptional price recipe';
  recipe: 'colors hours labourMin packaging parts';
  s: 'cancelled done file new packed printing shipped';
  settings: 'currency failure kwh labourRate lowCount lowGrams phoneAlerts power priceKg started';
  source: 'etsy manual tiktok';
  spools: 'brand color costPerKg full grams hex id lowAt material refills';
  state: 'failed printed printing stopped todo unknown';
  status: 'cancelled done file new packed printing shipped';
  tiktok: 'checked fixed note referralPct';
  used: 'amount id kind';
}
