import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import type { Failure } from '../../base/core/result.js';
import type { ModelFiles } from '../../models/core/model.js';
import type { OrderView } from '../../money/core/channels.js';
import type { OfficeApi } from '../../office/core/context.js';
import type { OfferWithLink, PersonalizeCalls, Question } from '../core/channels.js';
import type { Draft } from '../core/draft.js';
import type { OrderRow } from '../core/order_row.js';
import type { OfferSource } from '../core/source.js';

/** The state of one order's print file. */
export type MadeState =
  | { is: 'making'; line: string }
  | {
      is: 'made';
      files: ModelFiles;
      /** A PNG in base64. */
      preview: string | null;
      /** A progress message, while the piece is being split. */
      busy?: string;
      /** The index of the plate that is opened in the slicer next. */
      plate?: number;
      news?: string;
      error?: string;
    }
  | { is: 'failed'; error: string };

/** The progress of making several files. */
export interface Making {
  total: number;
  /** How many files are finished, failed ones included. */
  done: number;
  stop: AbortController;
}

export type SellTab = 'offers' | 'orders' | 'fields';

/** The state of the dialog. It's kept while the dialog is closed, but not when the page closes. */
export const ST = {
  open: false,
  tab: 'offers' as SellTab,
  /** Newest first. */
  offers: [] as OfferWithLink[],
  blocked: [] as string[],
  sources: null as OfferSource[] | null,
  /** The id of the offer that is shown. */
  sel: null as string | null,
  draft: null as Draft | null,
  picker: false,
  pickQ: '',
  /** A request is running whose answer must not be missed, so the dialog can't be closed. */
  busy: false,

  paste: '',
  /** The pasted text that `rows` belong to. `paste` may have changed since. */
  read: '',
  rows: [] as OrderRow[],
  noneFound: false,
  truncated: false,
  ordersError: '',
  /** The state of each order's print file, by `keyOf(row)`. */
  made: new Map<string, MadeState>(),
  making: null as Making | null,
  /** The orders of My shop, oldest first. */
  orders: [] as OrderView[],

  // The rest belongs to the tab "Etsy fields".
  fOffer: null as string | null,
  fDesign: 0,
  /** The questions for one design. `key` names the offer and the design. */
  fRes: null as { key: string; answer: Questions | Failure } | null,
  fRow: null as OrderRow | null,
  fText: '',
  fRead: '',
};
export type Questions = { ok: true; fields: Question[]; extra: Question[]; instructions: string };

export const own = {} as { office: OfficeApi; redraw: () => void };

export const back = calls<PersonalizeCalls>('personalize');

/** "1 design", "2 designs" */
export const count = (n: number, one: string): string => `${n} ${one}${n === 1 ? '' : 's'}`;

/** Reloads the offers and the blocked words. If that fails, the old ones stay on screen. */
export async function refresh(): Promise<void> {
  const answer = await attempt(back.state());
  if (answer.ok) {
    ST.offers = answer.offers;
    ST.blocked = answer.blocked;
  }
  if (!ST.offers.some(({ id }) => id === ST.sel)) ST.sel = null;
}
