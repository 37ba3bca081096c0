import { PlainError } from '../../base/core/plain_error.js';
import { colorsOf, describe, type BuyerChoice } from '../core/buyer_code.js';
import type { SavedDesign, SavedOffer } from '../core/offer.js';
import type { PageOffer } from '../core/offer_link.js';
import type { OrderRow, PreviewOf } from '../core/order_row.js';
import { changesShape, hasEdge, isLettersOnly, nameShape, type OfferSource } from '../core/source.js';
import { shownOn } from '../core/words.js';
import { blockedHit } from './blocked.js';
import { pageOffer } from './page_offer.js';
import { paramsFor } from './params.js';
import { keyOf, readPasted } from './pasted.js';

const MOST_CODES = 200;
/** Where the next order begins in a pasted text: at a line with an order number, or else below an empty line. */
const BETWEEN = [/\n(?=[^\w\n]*(?:(?:order|bestellung|commande|pedido)\b.*\d|#\d{4}))/i, /\n\s*\n/];
const COUNT = /\b(?:quantity|qty|anzahl|quantité|cantidad)\s*[:=]?\s*(\d{1,3})\b/gi;

export interface OrderContext {
  sources: readonly OfferSource[];
  blocked: readonly string[];
}

export function rowFor(
  offer: SavedOffer,
  page: PageOffer,
  choice: BuyerChoice,
  code: string,
  { sources, blocked }: OrderContext,
): OrderRow {
  const design = offer.designs[choice.d];
  const row = {
    offerId: offer.id,
    offerTitle: offer.title,
    d: choice.d,
    designName: design.name,
    kind: design.kind,
    ref: design.ref,
    choice,
    texts: [...choice.texts],
    summary: describe(page, choice),
    preview: {
      shape: design.shape,
      ...shownOn(design, choice.texts),
      font: page.designs[choice.d].fonts[choice.font] ?? 'montserrat',
      colors: colorsOf(page, choice),
    },
    code,
  };
  try {
    const params = paramsFor(offer, choice, sources);
    const flagWord = blockedHit(choice.texts, blocked);
    const preview = asPicked(row.preview, design, params);
    return { ok: true, ...row, preview, params, ...(flagWord && { flagged: true, flagWord }) };
  } catch (error) {
    if (!(error instanceof PlainError)) throw error;
    return { ok: false, ...row, error: error.message || "This design can't be made from this code." };
  }
}

/**
 * The link has only one preview shape for each design. This corrects it if the buyer picked another style of
 * keychain.
 */
function asPicked(
  preview: PreviewOf,
  { ref, selects, checks }: SavedDesign,
  params: Readonly<Record<string, unknown>>,
): PreviewOf {
  if (ref !== 'name_sign') return preview;
  const edge = hasEdge(params) && { border: true };
  if (![...selects, ...checks].some(({ field }) => changesShape(field))) return { ...preview, ...edge };
  const { text, accent, base = accent } = preview.colors;
  const colors = isLettersOnly(params) ? { text, accent: base } : { text, accent, base };
  return { ...preview, shape: nameShape(params), colors, ...edge };
}

/**
 * Reads how many pieces are wanted of each code. Marketplaces write "Quantity: 2" above or below a code. That's used
 * only if each order has one quantity and one code, because otherwise it may belong to an item without a code.
 */
function quantitiesIn(pasted: string, offers: readonly PageOffer[]): ReadonlyMap<string, number> {
  for (const orders of [[pasted], ...BETWEEN.map((line) => pasted.split(line))]) {
    const counted = orders.flatMap((order) => {
      const counts = [...order.matchAll(COUNT)];
      return counts.length > 0 ? [{ counts, codes: readPasted(order, offers, 2).codes }] : [];
    });
    if (counted.every(({ counts, codes }) => counts.length === 1 && codes.length === 1))
      return new Map(counted.map(({ counts, codes }) => [keyOf(codes[0]), Number(counts[0][1])]));
  }
  return new Map();
}

/** Returns one row for each code in a pasted text, in the order of the text. */
export function decodeAll(
  text: unknown,
  offers: readonly SavedOffer[],
  context: OrderContext,
): { rows: OrderRow[]; truncated: boolean; none: boolean } {
  const pages = new Map(offers.map((offer) => [pageOffer(offer), offer]));
  const pasted = String(text ?? '');
  const { codes, truncated } = readPasted(pasted, [...pages.keys()], MOST_CODES);
  const quantities = quantitiesIn(pasted, [...pages.keys()]);
  const rows = codes.map((one): OrderRow => {
    const { found, read, times: timesInText, mended } = one;
    const times = timesInText === 1 ? (quantities.get(keyOf(one)) ?? 1) : timesInText;
    if (!read.ok)
      return {
        ok: false,
        code: found.slice(0, 120),
        error: read.error,
        ...(read.code === 'bad_crc' && { typo: true }),
      };
    const row = rowFor(pages.get(read.offer)!, read.offer, read.choice, read.code, context);
    return { ...row, ...(times > 1 && { times }), ...(mended && { mended, flagged: true }) };
  });
  return { rows, truncated, none: rows.length === 0 };
}
