import type { CutRing } from './geom/rings.js';

/** One colour of a cut sheet: what is cut from one piece of vinyl, paper or wood. */
export interface SheetLayer {
  id: string;
  name: string;
  /** "#rrggbb" */
  color: string;
  rings: CutRing[];
}

/** A design ready to cut, in mm, y pointing down. Its layers lie on each other, the bottom one first. */
export interface Sheet {
  W: number;
  H: number;
  layers: SheetLayer[];
}
