/*
 * Paints a robot from the feet up in fixed pixel positions. Each part covers the edges of those
 * before it, so the order of the calls makes the joints look closed.
 */
import type { Canvas } from '../paint/canvas.js';
import { PAL } from '../paint/palette.js';
import { shape } from '../paint/shape.js';

/** Paints the office's robot, 50 pixels high. The origin is between its feet. */
export function paintRobot(c: Canvas): void {
  const shell = PAL.paper + 6;
  for (const x of [-10, 2]) shape(c, (s) => s.soft(x, -6, 9, 5, PAL.navy + 4), { round: 1 });
  shape(c, (s) => s.soft(-8, -11, 16, 6, PAL.steel + 4), { round: 1 });
  // The waving arm
  shape(
    c,
    (s) =>
      s.poly(
        [
          [11, -20],
          [15, -18],
          [19, -27],
          [16, -29],
        ],
        PAL.orange + 4,
      ),
    { round: 1 },
  );
  shape(c, (s) => s.ellipse(18, -30, 3.6, 3.6, PAL.gold + 5), { round: 1 });
  shape(
    c,
    (s) =>
      s.poly(
        [
          [-12, -20],
          [-15, -19],
          [-16, -11],
          [-12, -11],
        ],
        PAL.orange + 4,
      ),
    { round: 1 },
  );
  // Comes after the arms, so the body hides their inner ends.
  shape(c, (s) => s.soft(-12, -25, 24, 17, PAL.orange + 5, 4), { round: 3 });
  c.soft(-6, -18, 12, 7, PAL.navy + 1);
  // The zeros keep the lights one pixel apart, at x = -4, -2, 0 and 2.
  c.row(-4, -15, PAL.leaf + 6, 0, PAL.leaf + 6, 0, PAL.gold + 6, 0, PAL.red + 5);
  // Head
  c.rect(-1, -49, 2, 5, PAL.steel + 3);
  shape(c, (s) => s.ellipse(-0.5, -50, 2.8, 2.8, PAL.red + 5), { round: 1 });
  for (const x of [-17, 13]) shape(c, (s) => s.soft(x, -38, 4, 9, PAL.orange + 4), { round: 1 });
  // Overlaps the ears, the foot of the antenna and the top of the body, so it has to follow all of
  // them.
  shape(c, (s) => s.soft(-14, -45, 28, 22, shell, 5), { round: 3 });
  c.soft(-11, -41, 22, 14, PAL.navy + 0, 3);
  // One pixel smaller on each side than the area before, which remains as a dark frame.
  c.soft(-10, -40, 20, 12, PAL.navy + 1, 2);
  for (const x of [-7, 3]) {
    c.soft(x, -38, 4, 6, PAL.glow + 6);
    c.row(x + 1, -37, PAL.glow + 7);
  }
  c.row(-3, -31, PAL.glow + 6);
  c.row(-2, -30, PAL.glow + 6, PAL.glow + 6, PAL.glow + 6, PAL.glow + 6);
  c.row(2, -31, PAL.glow + 6);
  c.row(-9, -32, PAL.pink + 5, PAL.pink + 5);
  c.row(7, -32, PAL.pink + 5, PAL.pink + 5);
}
