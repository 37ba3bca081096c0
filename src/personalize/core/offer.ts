import type { FieldValue } from '../../studio/core/channels.js';
import type { Role, Shape } from './tables.js';

export interface PaletteColor {
  /** "#rrggbb" */
  hex: string;
  name: string;
}

/** What buyers may choose of one design. `field` is always the key of one of its settings. */
export interface BuyerChoices {
  font: { field: string; ids: string[] } | null;
  /** `opts` are places in the offer's palette. */
  colors: { field: string; label: string; role: Role; opts: number[] }[];
  selects: { field: string; label: string; values: string[]; labels: string[] }[];
  size: { field: string; values: number[]; labels: string[] } | null;
  texts: { field: string; label: string; max: number; req: boolean }[];
  checks: { field: string; label: string }[];
}

/** A design as the seller sets it up. */
export interface DesignDraft extends BuyerChoices {
  /** The key of its source. */
  source: string;
  name: string;
  shape: Shape;
  /** What the seller set, and in a saved offer every setting that counts: a later version may have other defaults. */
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
  /** For the buyer's preview: the lettering and colors that buyers can't choose. */
  pfont?: string;
  pcolors: { role: Role; hex: string }[];
  /** The same for the texts that the seller has put on it. */
  ptext?: string;
}

/** An offer never changes once it is saved: links and codes already sold depend on it. */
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
