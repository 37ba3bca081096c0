import { decodeCode, pickedColors } from '../core/buyer_code.js';
import type { PageOffer } from '../core/offer_link.js';
import type { StandingCode } from '../core/order_row.js';
import { codesOf, standingIn } from './pasted.js';

/** Finds the buyers' codes in the texts of an order, at most so many. */
export type CodeReader = (texts: readonly string[], most: number) => string[];

let savedOffers = (): Promise<PageOffer[]> => Promise.resolve([]);

type ColorReader = (code: string) => ReturnType<typeof pickedColors>;
let known = { offers: '', colorsOf: colorReader([]) };

/** Tells the colors that a buyer's code asks for. It changes with the offers, as they were read last. */
export const codeColors = (): ColorReader => known.colorsOf;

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
  // One never changes.
  const ids = offers.map(({ id }) => id).join();
  if (ids !== known.offers) known = { offers: ids, colorsOf: colorReader(offers) };
  return offers;
}

/** Whoever looks for codes reads them as Sell personalized does: damaged ones are mended with the saved offers. */
export async function codeReader(): Promise<CodeReader> {
  const offers = await readOffers();
  return (texts, most) => codesOf(texts, offers, most);
}

/** The same for one text of an order, with how many pieces of each code it asks for; and whether there are offers at all. */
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
