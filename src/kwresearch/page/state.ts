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

/** Everything that the owner has typed and found. It's kept when the dialog or Pelmora closes. */
export const ST = {
  step: 'product' as Step,
  place: 'etsy' as MarketplaceRule['id'],
  typedProduct: '',
  /** The name that the next steps use. `typedProduct` is the field of the first step. */
  product: '',
  words: '',
  rows: [] as TableRow[],
  /** The previous product's table, while the owner can bring it back. */
  before: null as { product: string; rows: TableRow[] } | null,
  market: null as MarketCheck | null,
  /** The marketplace and product that `market` is about. */
  marketKey: '',
  /** US dollars spent on this product that no listing's cost includes yet. */
  spent: 0,
  listing: null as Listing | null,
  fixes: [] as string[],
  /** Why no listing could be written. */
  failed: '',
  /** The request that is running. Nothing else can be started meanwhile. */
  busy: '' as '' | 'market' | 'write',
  jobId: '',
};

/** Saves the state, because Etsy's numbers take a while to copy, and the listing was paid for. */
export function saveState(): void {
  keep(PLACE, {
    ...ST,
    busy: '',
    market: ST.busy === 'market' ? null : ST.market,
    // Without this message, the earlier listing would look like the new one.
    failed: ST.busy === 'write' ? 'Stopped.' : ST.failed,
  });
}

export function loadState(): void {
  Object.assign(ST, fields(kept(PLACE)));
  ST.rows = ST.rows.map((row) => ({ ...row, id: tableRow({}, true).id }));
}

/** What the steps need from the dialog that contains them. */
export const own = {} as {
  office: OfficeApi;
  redraw(): void;
  say(text?: string, look?: '' | 'good' | 'bad'): void;
  close(): void;
  /** Stops the request that is running. */
  stop(): void;
};

export const keyNow = (): string => `${ST.place}|${ST.product}`;
