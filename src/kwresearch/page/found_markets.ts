import { folded } from '../../base/core/find.js';
import { list } from '../../base/core/read.js';
import { keep, kept } from '../../base/page/kept.js';
import { marketQuestions } from '../../research/core/market.js';
import type { LookupResult } from '../../research/core/channels.js';

type Found = Extract<LookupResult, { ok: true }>;

/** What the web said about a product's prices and buyers. */
export type Market = Pick<Found, 'brief' | 'sources' | 'answers'> & {
  /** When it was looked up. */
  at: number;
};
export interface Sold {
  place: string;
  product: string;
}

const KEY = 'pelmora.markets';
const MOST = 12;
/** Prices move slowly: a week later they are looked up anew. */
const GOOD_MS = 7 * 86_400_000;

const idOf = ({ place, product }: Sold): string => `${place}|${folded(product.trim())}`;
const all = () => list(kept(KEY)) as [id: string, market: Market][];

/** Whether an answer is about prices: one of the two questions may have found nothing. */
export const isAboutPrices = ({ place, product }: Sold, question: string): boolean =>
  folded(question) === folded(marketQuestions(product, place)[0] ?? '');

/** Paid for once, whoever asks: the keyword research, the manager, or the same job tried again. */
export function foundBefore(sold: Sold): Market | undefined {
  const [, market] = all().find(([id]) => id === idOf(sold)) ?? [];
  return market && Math.abs(Date.now() - market.at) < GOOD_MS ? market : undefined;
}

export function remember(sold: Sold, { brief, sources, answers }: Found): Market {
  const market = { brief, sources, answers, at: Date.now() };
  const id = idOf(sold);
  if (answers.some(({ question }) => isAboutPrices(sold, question)))
    keep(KEY, [[id, market], ...all().filter(([other]) => other !== id)].slice(0, MOST));
  return market;
}
