import type { ShopBook } from './book.js';
import type { Currency } from './moneycalc.js';

/**
 * What came into the shop's book after version 35: a member of a record, or a word that one may say, with the version that
 * first had it. It doesn't compile without its line here, which takes the next version after `BOOK_VERSION`. An earlier
 * Pelmora would drop it, or read another word for it, and save and sync that; so it leaves a book of a later version alone.
 */
const SINCE: Record<Exclude<Told, AtFirst>, number> = {};

/** The version of the shop's book that this Pelmora writes. */
export const BOOK_VERSION = Math.max(35, ...Object.values<number>(SINCE));

/** As "spools.brand" and "material.PLA". Removed orders are like the others. */
type Told = In<Omit<ShopBook, 'removed'>, 'book'> | `currency.${Currency}`;
type In<T, Name extends string> = T extends string
  ? string extends T
    ? never
    : `${Name}.${T}`
  : T extends readonly (infer One)[]
    ? In<One, Name>
    : T extends object
      ? string extends keyof T
        ? In<T[keyof T], Name>
        : { [K in keyof T & string]-?: `${Name}.${K}` | In<T[K], K> }[keyof T & string]
      : never;

type Words<T extends string> = T extends `${infer One} ${infer More}` ? One | Words<More> : T;
type AtFirst = { [Name in keyof Version35]: `${Name}.${Words<Version35[Name]>}` }[keyof Version35];

/** Never changes. Versions 5 to 34 never were in a file: shops synced under such numbers. */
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
  orders: 'added buyer byHand cameIn codes currency date discount discountTyped doubts feesOverride file forgone giftWrap history id items note offsite printer processingActual ref refunded shippedOn shipping soldFor source status tax tracking used written';
  other: 'checked fixed note pct';
  packaging: 'id lowAt name qty refills unitCost';
  parts: 'id lowAt name qty refills unitCost';
  pieces: 'code count design made name productId sent';
  plates: 'alsoPrints colored extra grams id material name print seconds sliced state stl unseen';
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
