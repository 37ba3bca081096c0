import type { ShopBook } from './book.js';
import type { Currency } from './moneycalc.js';

/**
 * What came into the shop's book after version 3: a member of a record, or a word that one may say, with the version that
 * first had it. It doesn't compile without its line here, which takes the next version after `BOOK_VERSION`. An earlier
 * Pelmora would drop it, or read another word for it, and save and sync that; so it leaves a book of a later version alone.
 */
const SINCE: Record<Exclude<Told, AtFirst>, number> = {
  'orders.soldFor': 4,
  'plates.unseen': 4,
  'book.gone': 4,
  'gone.id': 4,
  'gone.like': 4,
  'gone.material': 4,
  'gone.price': 4,
  'gone.on': 4,
};

/** The version of the shop's book that this Pelmora writes. */
export const BOOK_VERSION = Math.max(3, ...Object.values<number>(SINCE));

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
type AtFirst = { [Name in keyof Version3]: `${Name}.${Words<Version3[Name]>}` }[keyof Version3];

/** Never changes. */
interface Version3 {
  book: 'alerted fees orders packaging parts products settings spools v';
  byHand: 'date discount items note shipping status tax';
  colors: 'grams spool';
  currency: 'AUD CAD EUR GBP NZD USD';
  etsy: 'bigShop checked conversionPct convert listing note offsiteBigPct offsiteCap offsitePct processingFixed processingPct transaction';
  fees: 'etsy other tiktok';
  file: 'again begun instead madeFor plates';
  history: 'also at file s';
  items: 'canceled codes count file listingId name names productId qty sku total unit variations';
  kind: 'packaging parts spools';
  madeFor: 'items note pieces';
  material: 'ABS ASA Other PETG PLA Resin TPU';
  orders: 'added buyer byHand cameIn codes currency date discount discountTyped doubts feesOverride file forgone giftWrap history id items note offsite printState printer prints processingActual ref refunded shippedOn shipping source status taken tax tracking unsettled written';
  other: 'checked fixed note pct';
  packaging: 'id lowAt name qty refills unitCost';
  parts: 'id lowAt name qty refills unitCost';
  pieces: 'code count design name productId';
  plates: 'alsoPrints colored extra grams id material name print seconds sliced state stl';
  printState: 'at problem progress state';
  prints: 'amount id kind';
  products: 'created id match model modelName name nameOptional price recipe';
  recipe: 'colors hours labourMin packaging parts';
  s: 'cancelled done file new packed printing shipped';
  settings: 'currency failure kwh labourRate lowCount lowGrams phoneAlerts power priceKg started';
  source: 'etsy manual tiktok';
  spools: 'brand color costPerKg full grams hex id lowAt material refills';
  state: 'failed printed printing stopped todo unknown';
  status: 'cancelled done file new packed printing shipped';
  taken: 'amount id kind';
  tiktok: 'checked fixed note referralPct';
}
