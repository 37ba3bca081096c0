import { decodeCode, pickedColors } from '../core/buyer_code.js';
import type { PageOffer } from '../core/offer_link.js';
import type { StandingCode } from '../core/order_row.js';
import { codesOf, standingIn } from './pasted.js';

/** Finds up to `most` buyer codes in the texts of an order. */
export type CodeReader = (texts: readonly string[], most: number) => string[];

let savedOffers = (): Promise<PageOffer[]> => Promise.resolve([]);

type ColorReader = (code: string) => ReturnType<typeof pickedColors>;
let cached = { offers: '', colorsOf: colorReader([]) };

/**
 * Returns a function that reads the colors from a buyer code. It's a new function whenever the offers have changed,
 * so callers can tell when to compute their colors again.
 */
export const codeColors = (): ColorReader => cached.colorsOf;

function colorReader(offers: readonly PageOffer[]): ColorReader {
  const read = new Map<string, ReturnType<typeof pickedColors>>();
  return (code) => {
    let colors = read.get(code);
    if (!colors) {
      const piece = decodeCode(code, offers);
      read.set(code, (colors = piece.ok ? pickedColors(piece.offer, piece.choice) : []));
    }
    return colors;
  };
}

export async function readOffers(): Promise<PageOffer[]> {
  const offers = await savedOffers();
  // A saved offer never changes, so comparing the ids is enough.
  const ids = offers.map(({ id }) => id).join();
  if (ids !== cached.offers) cached = { offers: ids, colorsOf: colorReader(offers) };
  return offers;
}

/**
 * Returns a function that finds buyer codes as Sell personalized does. It needs the saved offers to repair damaged
 * codes.
 */
export async function codeReader(): Promise<CodeReader> {
  const offers = await readOffers();
  return (texts, most) => codesOf(texts, offers, most);
}

/**
 * `read` finds the buyer codes in one text of an order, and how many pieces it asks for. `isOffering` is true if the
 * seller has saved offers.
 */
export async function orderReader() {
  const offers = await readOffers();
  return {
    read: (text: string): StandingCode[] => standingIn(text, offers, 200),
    isOffering: offers.length > 0,
  };
}

export function offerCodes(offers: typeof savedOffers): void {
  savedOffers = offers;
}
