import type { Result } from '../../base/core/result.js';
import type { ModelFiles } from '../../models/core/model.js';
import type { OfferDraft, SavedOffer } from './offer.js';
import type { OrderRow } from './order_row.js';
import type { OfferSource } from './source.js';
import type { LIM } from './tables.js';

export type OfferWithLink = SavedOffer & {
  link: string;
  /** One message for the seller for each design that can't be made anymore. */
  lost: string[];
};

/** A question that sellers add to their Etsy listing if they don't use the buyer link. */
export type Question =
  | { type: 'text'; label: string; required: boolean; max: number }
  | { type: 'dropdown'; label: string; required: true; options: string[] };

export interface PersonalizeCalls {
  sources(): Result<{
    sources: OfferSource[];
    fonts: { id: string; label: string; file: string }[];
    limits: typeof LIM;
  }>;
  /** The offers are sorted newest first. */
  state(): Result<{ offers: OfferWithLink[]; blocked: string[] }>;
  save(draft: OfferDraft): Result<{ offer: OfferWithLink }>;
  remove(id: string): Result<{ removed: number }>;
  /** Replaces the list of blocked words, and returns it as it was saved (lower case, no duplicates). */
  blocked(words: string | readonly string[]): Result<{ blocked: string[] }>;
  /** Reads up to 200 buyer codes in a text. `truncated`: the text has more of them. `none`: it has none. */
  decode(text: string): Result<{ rows: OrderRow[]; truncated: boolean; none: boolean }>;
  /**
   * Returns the questions for an Etsy listing without the buyer link. `extra` holds those beyond the five that Etsy
   * allows.
   */
  fields(id: string, design: number): Result<{ fields: Question[]; extra: Question[]; instructions: string }>;
  /** Reads one order's answers to the questions that `fields` returned. */
  parse(id: string, design: number, order: string): Result<{ row: OrderRow }>;
  /** Saves which files were made for a row. `key` is `keyOf(row)`. */
  made(key: string, files: ModelFiles): Result;
  /**
   * Returns the newest version of the files that were made for each row, or null if there are none. The keys are
   * `keyOf(row)`.
   */
  files(keys: readonly string[]): Result<{ files: (ModelFiles | null)[] }>;
  /** Returns the buyer link as a QR code. `tooBig` in a failed answer: the link is too long for one. */
  qr(id: string): Result<{ png: string }>;
  saveqr(id: string): Result<{ path: string }>;
}
