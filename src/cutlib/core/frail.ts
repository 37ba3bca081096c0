import { area, diff, inter, offset, pieces, type Shape } from './geom.js';

/** Square mm that are no more than a rounded corner. */
export const NOTHING = 0.03;

/** Whether a piece is somewhere narrower than `wall`, so that it tears when it is cut or lifted. */
export function frail(shape: Shape, wall: number): boolean {
  return pieces(shape).some((piece) => {
    const core = offset(piece, -wall / 2);
    const left = pieces(core).filter(([outer]) => area([outer]) > 10 * NOTHING);
    if (left.length !== 1) return left.length > 1 || area(piece) > 4 * wall * wall;
    return left[0].length < piece.length || strands(piece, wall);
  });
}

/** The parts of a piece that are narrower than `width`. */
function narrower(piece: Shape, width: number): Shape {
  return diff(piece, offset(offset(piece, -width / 2), width / 2 + 0.04));
}

/** Whether lines are narrower than the wall over all their length. What ends in a point is so only at its end. */
function strands(piece: Shape, wall: number): boolean {
  const lines = pieces(narrower(piece, 1.25 * wall)).filter((line) => area(line) > 1.5 * wall * wall);
  if (lines.length === 0) return false;
  const thin = narrower(piece, wall);
  return lines.some((line) => area(inter(line, thin)) > 0.75 * area(line));
}
