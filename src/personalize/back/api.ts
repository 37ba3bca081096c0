import type { DataFolder } from '../../base/back/data_folder.js';
import { fields, list } from '../../base/core/read.js';
import type { PageOffer } from '../core/offer_link.js';
import type { StandingCode } from '../core/order_row.js';
import { codesOf, standingIn } from './pasted.js';
import { FILE, MOST_OFFERS } from './store.js';

/** Finds the buyers' codes in the texts of an order, at most so many. */
export type CodeReader = (texts: readonly string[], most: number) => string[];

let savedOffers = (): Promise<PageOffer[]> => Promise.resolve([]);

/** Whoever looks for codes reads them as Sell personalized does: damaged ones are mended with the saved offers. */
export async function codeReader(): Promise<CodeReader> {
  const offers = await savedOffers();
  return (texts, most) => codesOf(texts, offers, most);
}

/** The same for one text of an order, with how many pieces of each code it asks for. */
export async function orderReader(): Promise<(text: string) => StandingCode[]> {
  const offers = await savedOffers();
  return (text) => standingIn(text, offers, 200);
}

export function offerCodes(offers: typeof savedOffers): void {
  savedOffers = offers;
}

type Files = Pick<DataFolder, 'readJSON' | 'writeJSON'>;

/** The saved offers as a backup keeps them; nothing when there are none. */
export const offersToKeep = ({ readJSON }: Files): unknown => readJSON(FILE);

/** Puts a backup's offers beside the saved ones: a link that buyers have is of no use without its offer. */
export function putBackOffers({ readJSON, writeJSON }: Files, backup: unknown): void {
  const [saved, back] = [fields(readJSON(FILE)), fields(backup)];
  const known = list(saved.offers);
  const ids = new Set(known.map((offer) => fields(offer).id));
  const offers = [...list(back.offers).filter((offer) => !ids.has(fields(offer).id)), ...known];
  const blocked = [...new Set([...list(saved.blocked), ...list(back.blocked)])];
  writeJSON(FILE, { v: 1, offers: offers.slice(-MOST_OFFERS), blocked });
}
