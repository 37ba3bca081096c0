import type { Result } from '../../base/core/result.js';
import type { ModelFiles } from '../../models/core/model.js';
import type { OfferDraft, SavedOffer } from './offer.js';
import type { OrderRow } from './order_row.js';
import type { OfferSource } from './source.js';
import type { LIM } from './tables.js';

export type OfferWithLink = SavedOffer & {
  link: string;
  /** What can't be made any more, a sentence for each such design. */
  lost: string[];
};

/** A question for a shop listing's own personalization. */
export type Question =
  | { type: 'text'; label: string; required: boolean; max: number }
  | { type: 'dropdown'; label: string; required: true; options: string[] };

export interface PersonalizeCalls {
  sources(): Result<{
    sources: OfferSource[];
    fonts: { id: string; label: string; file: string }[];
    limits: typeof LIM;
  }>;
  /** Newest first. */
  state(): Result<{ offers: OfferWithLink[]; blocked: string[] }>;
  save(draft: OfferDraft): Result<{ offer: OfferWithLink }>;
  remove(id: string): Result<{ removed: number }>;
  /** Replaces the list; the answer is how it was understood. */
  blocked(words: string | readonly string[]): Result<{ blocked: string[] }>;
  /** Reads every code in a text, up to 200; `truncated`: there were more, `none`: there was no code at all. */
  decode(text: string): Result<{ rows: OrderRow[]; truncated: boolean; none: boolean }>;
  /** What a listing can ask when buyers don't use the link: `extra` is what it has no room for. */
  fields(id: string, design: number): Result<{ fields: Question[]; extra: Question[]; instructions: string }>;
  /** Reads one order's answers to those questions. */
  parse(id: string, design: number, order: string): Result<{ row: OrderRow }>;
  /** Notes that a row's print file is there, by `keyOf(row)`. */
  made(key: string, files: ModelFiles): Result;
  /** The print files of such keys as their owner has saved them last; null where there is none. */
  files(keys: readonly string[]): Result<{ files: (ModelFiles | null)[] }>;
  /** The buyer link as a picture; `tooBig` when it doesn't fit in one. */
  qr(id: string): Result<{ png: string }>;
  saveqr(id: string): Result<{ path: string }>;
}
