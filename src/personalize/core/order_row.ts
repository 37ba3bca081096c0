import type { ModelFiles } from '../../models/core/model.js';
import type { BuyerChoice } from './buyer_code.js';
import type { Role, Shape } from './tables.js';

/** What the preview drawer needs to draw a buyer's piece. */
export interface PreviewOf {
  shape: Shape;
  texts: string[];
  font: string;
  colors: Partial<Record<Role, string>>;
  /** A raised edge all around. */
  border?: boolean;
  /** Shown of a design on which buyers type nothing: its name, or its picture where it has one. */
  own?: { name: string; picture: string | null };
}

/** One buyer's code, or one pasted order, read against the saved offers: what to make, and in words. */
export interface ReadyRow {
  ok: true;
  offerId: string;
  offerTitle: string;
  /** The design's place in its offer. */
  d: number;
  designName: string;
  /** Made by a maker of the 3D Studio, or a Library design placed on a plate. */
  kind: 'maker' | 'design';
  /** The maker's or the design's id. */
  ref: string;
  choice: BuyerChoice;
  texts: string[];
  summary: { label: string; value: string }[];
  preview: PreviewOf;
  code: string;
  /** How often the code was found, when that is more than once. */
  times?: number;
  params: Record<string, unknown>;
  /** Made only once the seller has looked at it; doubtsOf() says why. */
  flagged?: boolean;
  /** The blocked word in its texts. */
  flagWord?: string;
  /** The code was damaged, and its texts are a guess that fits. */
  mended?: boolean;
  /** A line below the buyer's text that may belong to it, but isn't in it. */
  unread?: string;
  /** Its print file, when there is one already. */
  made?: ModelFiles;
  /** Its seller has changed that file in the 3D Workshop. */
  changed?: boolean;
}
/** Fields beyond the error stand where the code could be read, but the design can't be made as it asks. */
export interface FailedRow extends Partial<Omit<ReadyRow, 'ok'>> {
  ok: false;
  error: string;
  /** Mistyped or cut off: its buyer has to send it again. */
  typo?: boolean;
}
export type OrderRow = ReadyRow | FailedRow;

/** A pasted order whose choice has no code is known by what it asks for. */
export const keyOf = ({ code, offerId, choice }: ReadyRow): string =>
  code || JSON.stringify([offerId, choice]);

/** A buyer's code in one of the order's texts. */
export interface StandingCode {
  /** As it is kept with the order. */
  code: string;
  /** How many pieces of it the text asks for. */
  times: number;
  /** The same for whatever asks for the very same piece; null when the code can't be read. */
  asks: string | null;
  /** Its design's name; empty when the code can't be read. */
  design: string;
  /** What its buyer picked, where there was a choice. */
  size?: string;
  colors?: string[];
  /** All colors of its offer. */
  palette?: string[];
  /** Words or a new line part it from the code before it, which it may replace. */
  instead: boolean;
}
