import { area, offset, pieces, type Shape } from './geom.js';

/** Square mm that are no more than a rounded corner. */
export const NOTHING = 0.03;

/** Whether a piece falls apart, or a hole opens, when its edges are taken back by half of `wall`. */
export function frail(shape: Shape, wall: number): boolean {
  return pieces(shape).some((piece) => {
    const left = pieces(offset(piece, -wall / 2)).filter(([outer]) => area([outer]) > 10 * NOTHING);
    return left.length > 1 || (left.length === 1 && left[0].length < piece.length);
  });
}
