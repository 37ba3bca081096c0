import type { OfficeApi } from '../../office/core/context.js';
import type { ResearchSource } from '../../research/core/channels.js';
import type { Listing, MarketplaceRule } from '../core/kwrules.js';
import type { TableRow } from '../core/table.js';

export type Step = 'product' | 'numbers' | 'results' | 'listing';

export const STEPS: Record<Step, string> = {
  product: 'Your product',
  numbers: "Etsy's numbers",
  results: 'Results',
  listing: 'Your listing',
};

export type MarketCheck =
  | { state: 'busy' | 'off' }
  | { state: 'error'; error: string }
  | { state: 'ok'; brief: string; sources: ResearchSource[]; answers: { text: string }[] };

/** What the owner has typed and found so far. It lives as long as the page, so closing the dialog loses nothing. */
export const ST = {
  step: 'product' as Step,
  place: 'etsy' as MarketplaceRule['id'],
  product: '',
  words: '',
  rows: [] as TableRow[],
  market: null as MarketCheck | null,
  /** The marketplace and product that `market` is about. */
  marketKey: '',
  listing: null as Listing | null,
  fixes: [] as string[],
  /** Why no listing could be written. */
  failed: '',
  /** What goes on; nothing else can be started meanwhile. */
  busy: '' as '' | 'market' | 'write',
  jobId: '',
};

/** What the steps use of the dialog around them. */
export const own = {} as {
  office: OfficeApi;
  /** Draws the dialog as it is now. */
  redraw(): void;
  say(text?: string, look?: '' | 'good' | 'bad'): void;
  close(): void;
};

export const keyNow = (): string => `${ST.place}|${ST.product}`;
