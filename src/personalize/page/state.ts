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

/** What became of one order's print file. */
export type MadeState =
  | { is: 'making'; line: string }
  | {
      is: 'made';
      files: ModelFiles;
      /** A PNG in base64. */
      preview: string | null;
      /** What is being done with it. */
      busy?: string;
      /** Which of its plates the slicer gets next. */
      plate?: number;
      news?: string;
      error?: string;
    }
  | { is: 'failed'; error: string };

/** Files that are made one after another. */
export interface Making {
  total: number;
  /** How many are behind it, whatever became of them. */
  done: number;
  stop: AbortController;
}

export type SellTab = 'offers' | 'orders' | 'fields';

/** What the dialog shows. It stays while the dialog is closed, and ends with the page. */
export const ST = {
  open: false,
  tab: 'offers' as SellTab,
  /** Newest first. */
  offers: [] as OfferWithLink[],
  blocked: [] as string[],
  sources: null as OfferSource[] | null,
  /** The offer whose detail is shown. */
  sel: null as string | null,
  draft: null as Draft | null,
  picker: false,
  pickQ: '',
  /** The dialog waits for an answer that it must not miss: it stays open. */
  busy: false,

  paste: '',
  /** What the rows were read of: the text may be the next order's by now. */
  read: '',
  rows: [] as OrderRow[],
  noneFound: false,
  truncated: false,
  ordersError: '',
  /** What became of each order, by its code. */
  made: new Map<string, MadeState>(),
  making: null as Making | null,
  /** The orders of My shop, oldest first. */
  orders: [] as OrderView[],

  fOffer: null as string | null,
  fDesign: 0,
  /** The questions of one design, with what they were asked for. */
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

/** A failed answer keeps what is on screen. */
export async function refresh(): Promise<void> {
  const answer = await attempt(back.state());
  if (answer.ok) {
    ST.offers = answer.offers;
    ST.blocked = answer.blocked;
  }
  if (!ST.offers.some(({ id }) => id === ST.sel)) ST.sel = null;
}
