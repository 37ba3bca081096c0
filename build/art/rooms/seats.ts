import { desk, officeChair, type DeskStyle } from '../furniture/desks.js';
import { put, type Placed } from '../furniture/piece.js';
import type { Material } from '../paint/palette.js';
import { PEOPLE, seatOf } from '../../../src/office/core/people.js';

/** Returns an agent's chair and desk. The desk's far edge is just below the agent's hands. */
export function workplace(id: string, chair: Material, style: DeskStyle, shift = 0): Placed[] {
  const figure = PEOPLE[id]!;
  const [x, y] = seatOf(figure);
  const middle = Math.round((figure.head[0] + figure.head[2]) / 2);
  const { w, d = 24, h = 20 } = style;
  return [
    // The chair is low enough to hide behind the desk. When an agent gets up, the figure stands behind the chair, and
    // would seem to float above a taller one.
    put(officeChair(chair), middle - 15, y + 18),
    put(desk(style), Math.round(x - w / 2) + shift, figure.figure[3] + d + h),
  ];
}
