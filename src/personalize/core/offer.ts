/**
 * Words of Sell personalized:
 * - maker: a tool of the 3D Studio, such as the one for rings. It makes a model from the settings in its form
 * - source: something that can be sold personalized, with its settings: a Library design, or one product of a maker
 * - design: a source as one seller offers it. The seller fixes some settings, and buyers choose the others
 * - offer: designs that are sold together, and a palette of colors. Each offer has one buyer link
 * - buyer link: opens the web page where buyers personalize a piece and get their buyer code
 * - buyer code: a buyer's choices and texts, such as "QX1-TYE5-0-Ava_Rose-CE". Buyers paste it into their order
 * - row: a buyer code or pasted order after reading, ready to be made, or with an error
 * - piece: the object that is made for a buyer
 */

import type { FieldValue } from '../../studio/core/channels.js';
import type { Role, Shape } from './tables.js';

export interface PaletteColor {
  /** "#rrggbb" */
  hex: string;
  name: string;
}

/** What buyers may choose for one design. Each `field` is the key of the setting that the choice changes. */
export interface BuyerChoices {
  font: { field: string; ids: string[] } | null;
  /** `opts` are indexes into the offer's palette. */
  colors: { field: string; label: string; role: Role; opts: number[] }[];
  selects: { field: string; label: string; values: string[]; labels: string[] }[];
  size: { field: string; values: number[]; labels: string[] } | null;
  texts: { field: string; label: string; max: number; req: boolean }[];
  checks: { field: string; label: string }[];
}

/** A design as the seller sets it up. */
export interface DesignDraft extends BuyerChoices {
  /** The `key` of an OfferSource. */
  source: string;
  name: string;
  shape: Shape;
  /**
   * The settings that buyers can't change. A saved offer includes the defaults too, because they may differ in a
   * later version.
   */
  fixed: Record<string, FieldValue>;
}

export interface OfferDraft {
  title: string;
  palette: PaletteColor[];
  designs: DesignDraft[];
}

export interface SavedDesign extends DesignDraft {
  kind: 'maker' | 'design';
  ref: string;
  /** Only for the preview: the font, if buyers can't choose it. */
  pfont?: string;
  /** Only for the preview: the colors that buyers can't choose. */
  pcolors: { role: Role; hex: string }[];
  /** Only for the preview: the seller's own texts, which buyers can't change. */
  ptext?: string;
}

/** A saved offer never changes, because buyer links and codes that are already in use depend on it. */
export interface SavedOffer {
  v: 1;
  /** 12 lower-case hexadecimal digits. */
  id: string;
  title: string;
  /** Milliseconds since 1970. */
  created: number;
  palette: PaletteColor[];
  designs: SavedDesign[];
}
