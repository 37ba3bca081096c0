import type { PageOffer } from '../core/offer_link.js';
import type { StandingCode } from '../core/order_row.js';
import { codesOf, standingIn } from './pasted.js';

/** Finds the buyers' codes in the texts of an order, at most so many. */
export type CodeReader = (texts: readonly string[], most: number) => string[];

let savedOffers = (): Promise<PageOffer[]> => Promise.resolve([]);

/** Whoever looks for codes reads them as Sell personalized does: damaged ones are mended with the saved offers. */
export async function codeReader(): Promise<CodeReader> {
  const offers = await savedOffers();
  return (texts, most) => codesOf(texts, offers, most);
}

/** The same for one text of an order, with how many pieces of each code it asks for; and whether there are offers at all. */
export async function orderReader() {
  const offers = await savedOffers();
  return {
    read: (text: string): StandingCode[] => standingIn(text, offers, 200),
    isOffering: offers.length > 0,
  };
}

export function offerCodes(offers: typeof savedOffers): void {
  savedOffers = offers;
}
