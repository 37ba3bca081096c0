import { fields } from '../../base/core/read.js';
import { keep, kept } from '../../base/page/kept.js';
import type { OfficeApi } from '../../office/core/context.js';
import type { Listing, MarketplaceRule } from '../core/kwrules.js';
import type { Market } from './found_markets.js';
import { tableRow, type TableRow } from '../core/table.js';

const PLACE = 'pelmora.listing';

export type Step = 'product' | 'numbers' | 'results' | 'listing';

export const STEPS: Record<Step, string> = {
  product: 'Your product',
  numbers: "Etsy's numbers",
  results: 'Results',
  listing: 'Your listing',
};

export type MarketCheck =
  { state: 'busy' | 'off' } | { state: 'error'; error: string } | ({ state: 'ok' } & Market);

/** What the owner has typed and found so far: neither closing the dialog nor the page's end loses it. */
export const ST = {
  step: 'product' as Step,
  place: 'etsy' as MarketplaceRule['id'],
  typedProduct: '',
  /** What the next steps go by. */
  product: '',
  words: '',
  rows: [] as TableRow[],
  /** The table of the product before, as long as it can be brought back. */
  before: null as { product: string; rows: TableRow[] } | null,
  market: null as MarketCheck | null,
  /** The marketplace and product that `market` is about. */
  marketKey: '',
  /** US dollars that went into this product and that no listing shows yet. */
  spent: 0,
  listing: null as Listing | null,
  fixes: [] as string[],
  /** Why no listing could be written. */
  failed: '',
  /** What goes on; nothing else can be started meanwhile. */
  busy: '' as '' | 'market' | 'write',
  jobId: '',
};

/** Etsy's numbers take a while to copy, and the listing is paid for. */
export function keepFound(): void {
  keep(PLACE, {
    ...ST,
    busy: '',
    market: ST.busy === 'market' ? null : ST.market,
    // Or the listing before would pass for the new one.
    failed: ST.busy === 'write' ? 'Stopped.' : ST.failed,
  });
}

export function bringFound(): void {
  Object.assign(ST, fields(kept(PLACE)));
  ST.rows = ST.rows.map((row) => ({ ...row, id: tableRow({}, true).id }));
}

/** What the steps use of the dialog around them. */
export const own = {} as {
  office: OfficeApi;
  /** Draws the dialog as it is now. */
  redraw(): void;
  say(text?: string, look?: '' | 'good' | 'bad'): void;
  close(): void;
  /** Ends what goes on. */
  stop(): void;
};

export const keyNow = (): string => `${ST.place}|${ST.product}`;
