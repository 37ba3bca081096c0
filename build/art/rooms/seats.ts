import { desk, officeChair, type DeskStyle } from '../furniture/desks.js';
import { put, type Placed } from '../furniture/piece.js';
import type { Material } from '../paint/palette.js';
import { PEOPLE, seatOf } from '../../../src/office/core/people.js';

/** The desk in front of an agent, its far edge just below the agent's hands, and the agent's chair. */
export function workplace(id: string, chair: Material, style: DeskStyle, shift = 0): Placed[] {
  const figure = PEOPLE[id]!;
  const [x, y] = seatOf(figure);
  const middle = Math.round((figure.head[0] + figure.head[2]) / 2);
  const { w, d = 24, h = 20 } = style;
  return [
    // Low enough to hide behind the desk: whoever stands up steps back behind it, and would float above a tall one.
    put(officeChair(chair), middle - 15, y + 18),
    put(desk(style), Math.round(x - w / 2) + shift, figure.figure[3] + d + h),
  ];
}
