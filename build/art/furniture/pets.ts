/*
 * Makes sleeping animals as `Piece` values whose `draw` layers simple shapes from back to front.
 * Heights are negative y values above the front edge, and the colors of the fur or cushion are
 * fixed when the piece is made. The overlaps do the modeling, so moving a call changes which part
 * of the body lies in front.
 */
import { PAL, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import type { Piece } from './piece.js';

/** A cat, curled up and asleep. */
export function cat(fur: Material = 'orange'): Piece {
  const coat = PAL[fur] + 5;
  return {
    w: 24,
    d: 10,
    h: 8,
    round: true,
    draw: (c) => {
      shape(c, (s) => s.ellipse(12, -8, 11.5, 7.5, coat), { round: 3 });
      for (const x of [10, 14, 18]) c.line(x, -14, x + 2, -10, coat - 2);
      // The tail is one shade darker than the coat so that it stands out where it curls over the
      // body.
      shape(
        c,
        (s) =>
          s.poly(
            [
              [22, -7],
              [21, -2],
              [12, 0],
              [6, -1],
              [7, -4],
              [16, -5],
            ],
            coat - 1,
          ),
        { round: 1 },
      );
      shape(
        c,
        (s) => {
          // Head and ears go into a single `shape` call, so it handles them as one form instead of
          // three.
          s.ellipse(5, -6, 5.6, 4.8, coat);
          s.poly(
            [
              [0, -9],
              [0, -13],
              [4, -10],
            ],
            coat,
          );
          s.poly(
            [
              [6, -10],
              [9, -13],
              [10, -8],
            ],
            coat,
          );
        },
        { round: 1 },
      );
      c.row(1, -6, PAL.raven + 1, PAL.raven + 1, PAL.raven + 1);
      c.row(6, -6, PAL.raven + 1, PAL.raven + 1, PAL.raven + 1);
      c.row(4, -4, PAL.pink + 5, PAL.pink + 5);
    },
  };
}

/** A dog in its basket. */
export function dogBasket(cushion: Material = 'red'): Piece {
  const coat = PAL.chestnut + 5;
  return {
    w: 40,
    d: 18,
    h: 8,
    round: true,
    draw: (c) => {
      shape(c, (s) => s.ellipse(19.5, -11, 20.5, 11.5, PAL.oak + 4), { round: 2 });
      // The dark hollow and the cushion lie inside the rim and come before the dog, which then
      // appears to lie in the basket.
      c.ellipse(19.5, -12, 17, 8.5, PAL.walnut + 2);
      c.ellipse(19.5, -11.5, 16, 7.5, PAL[cushion] + 4);
      shape(c, (s) => s.ellipse(23, -15, 12, 7.5, coat), { round: 3 });
      shape(c, (s) => s.ellipse(33, -12, 4, 2.5, coat), { round: 1 });
      shape(c, (s) => s.soft(6, -20, 12, 10, coat, 3), { round: 2 });
      shape(c, (s) => s.soft(3, -14, 7, 5, PAL.paper + 6, 1), { round: 1 });
      shape(c, (s) => s.soft(14, -20, 5, 9, coat - 2, 1), { round: 1 });
      c.rect(2, -14, 3, 2, PAL.raven + 1);
      c.row(8, -16, PAL.raven + 1, PAL.raven + 1, PAL.raven + 1);
      for (let x = 3; x < 38; x += 5) {
        // The weave follows the curved front of the rim: y is -5 at x = 3 and -2 at x = 18.
        const y = Math.round(-2 - ((x - 19.5) / 9) ** 2);
        c.row(x, y, PAL.walnut + 3, PAL.walnut + 3);
      }
    },
  };
}
