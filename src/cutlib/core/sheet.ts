import type { CutRing } from './geom/rings.js';

/** One color of a cut sheet. It is cut from one piece of vinyl, paper or wood. */
export interface SheetLayer {
  id: string;
  name: string;
  /** "#rrggbb" */
  color: string;
  rings: CutRing[];
}

/**
 * A design ready to cut, in mm, with y pointing down. The layers lie on top of each other, and the first one is at
 * the bottom.
 */
export interface Sheet {
  W: number;
  H: number;
  layers: SheetLayer[];
}
