import type { ModelFiles } from '../../models/core/model.js';
import type { BuyerChoice } from './buyer_code.js';
import type { Role, Shape } from './tables.js';

/** Everything that is needed to draw the preview of a buyer's piece. */
export interface PreviewOf {
  shape: Shape;
  texts: string[];
  font: string;
  colors: Partial<Record<Role, string>>;
  /** A raised edge all around. */
  border?: boolean;
  /** Shown for a piece without text: the design's picture, or its name if there is no picture. */
  own?: { name: string; picture: string | null };
}

/** A buyer code or pasted order that could be read, with everything that is needed to show and make its piece. */
export interface ReadyRow {
  ok: true;
  offerId: string;
  offerTitle: string;
  /** The index of the design in its offer. */
  d: number;
  designName: string;
  /** Whether a maker of the 3D Studio makes the piece, or it's a Library design. */
  kind: 'maker' | 'design';
  /** The maker's or the design's id. */
  ref: string;
  choice: BuyerChoice;
  texts: string[];
  summary: { label: string; value: string }[];
  preview: PreviewOf;
  code: string;
  /** How many of this piece are wanted, if more than one. */
  times?: number;
  params: Record<string, unknown>;
  /** The seller has to agree before the piece is made. `doubtsOf` returns the reasons. */
  flagged?: boolean;
  /** The word in the buyer's texts that the seller has blocked. */
  flagWord?: string;
  /** The code was damaged and has been repaired. Its checksum fits, but the texts may still be wrong. */
  mended?: boolean;
  /** A line below the buyer's text that may belong on the piece, but wasn't included. */
  unread?: string;
  /** The files of the piece, if it was made already. */
  made?: ModelFiles;
  /** Whether the seller has changed the finished piece in the 3D Workshop. */
  changed?: boolean;
}
/** A code or pasted order that can't be made. The optional fields are there only if it could be read. */
export interface FailedRow extends Partial<Omit<ReadyRow, 'ok'>> {
  ok: false;
  error: string;
  /** The code was mistyped or cut off, so the buyer has to send it again. */
  typo?: boolean;
}
export type OrderRow = ReadyRow | FailedRow;

/**
 * Identifies a row, usually by its code. A pasted order can be too long for a code, and is then identified by its
 * choices.
 */
export const keyOf = ({ code, offerId, choice }: ReadyRow): string =>
  code || JSON.stringify([offerId, choice]);

/** A buyer code in one of an order's texts, such as the buyer's message. */
export interface StandingCode {
  /** The code as it's saved with the order. */
  code: string;
  /** How many of this piece the text asks for. */
  times: number;
  /** Identifies the piece: codes for identical pieces have the same value here. Null if the code can't be read. */
  asks: string | null;
  /** The name of the design, or an empty string if the code can't be read. */
  design: string;
  /** The size and the colors that the buyer picked, if there was a choice. */
  size?: string;
  colors?: string[];
  /** The names of all colors in the offer. */
  palette?: string[];
  /**
   * Whether this code may replace the one before it, because words or a line break separate them: "QX1-… oops,
   * QX1-…".
   */
  instead: boolean;
}
