import { folded } from '../../base/core/find.js';
import { list } from '../../base/core/read.js';
import { keep, kept } from '../../base/page/kept.js';
import { marketQuestions } from '../../research/core/market.js';
import type { LookupResult } from '../../research/core/channels.js';

type Found = Extract<LookupResult, { ok: true }>;

/** What Live Research found about a product's prices and buyers. */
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
/** Prices change slowly, so a result is used for a week. */
const GOOD_MS = 7 * 86_400_000;

const idOf = ({ place, product }: Sold): string => `${place}|${folded(product.trim())}`;
const all = () => list(kept(KEY)) as [id: string, market: Market][];

/**
 * Whether an answer belongs to the question about prices. There are two questions, and either may remain without an
 * answer.
 */
export const isAboutPrices = ({ place, product }: Sold, question: string): boolean =>
  folded(question) === folded(marketQuestions(product, place)[0] ?? '');

/**
 * Returns an earlier result for the same product, so that it isn't paid for again. Keyword research and the Business
 * Manager share these results.
 */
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
