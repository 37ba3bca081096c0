/*
 * Joins the pieces of all rooms into one picture of the office and derives two more results from
 * the same list: a layer with only the things in front of a person, and a map of the floor on
 * which people can stand. All three start from `things`, so a piece added to a room affects each
 * of them. A piece's y is the line on which its front stands, and this one number decides what
 * covers what.
 */
import type { Placed } from './furniture/piece.js';
import { Canvas } from './paint/canvas.js';
import { dithered } from './paint/chance.js';
import { FLOORS, WALLS } from './rooms/building.js';
import { GARDEN } from './rooms/garden.js';
import { glow, LAMPS, paintSun } from './rooms/light.js';
import { LOBBY } from './rooms/lobby.js';
import { LUNCH } from './rooms/lunch.js';
import { MASTER } from './rooms/master.js';
import { BOTTOM_OFFICES } from './rooms/offices_bottom.js';
import { OFFICE_04, OFFICE_04_SHARED, TOP_OFFICES } from './rooms/offices_top.js';
import { paintMats, paintRug, paintRunners, RUGS } from './rooms/rugs.js';
import { paintFloor } from './rooms/structure.js';
import { WORKSHOP } from './rooms/workshop.js';
import { MAP_H, MAP_W } from '../../src/office/core/routes.js';

/** Whether the picture agent is hired, who adds a second desk to Office 04. */
export type Staff = 'founders' | 'hired';

export function things(staff: Staff): Placed[] {
  const all = [
    ...GARDEN,
    ...WALLS,
    ...TOP_OFFICES,
    ...(staff === 'hired' ? OFFICE_04_SHARED : OFFICE_04),
    ...BOTTOM_OFFICES,
    ...LOBBY,
    ...LUNCH,
    ...MASTER,
    ...WORKSHOP,
  ];
  // Things farther back come first. The sort is stable, so pieces with the same y keep the order
  // above, and it works on the new array, so the rooms' own lists aren't changed.
  return all.sort((a, b) => a.y - b.y);
}

/** Paints the whole office without people. */
export function paintRoom(staff: Staff): Canvas {
  const c = Canvas.of(MAP_W, MAP_H);
  // The order matters from here on: coverings lie on the floor, sun and shadows fall on both, the
  // pieces cover the shadows, and the glow of the lamps comes last, over everything.
  for (const f of FLOORS) paintFloor(c, f);
  paintRunners(c);
  paintMats(c);
  for (const r of RUGS) paintRug(c, r);
  paintSun(c);
  const placed = things(staff);
  paintShadows(c, placed);
  for (const { piece, x, y } of placed) piece.draw(c.at(x, y));
  for (const lamp of LAMPS) glow(c, lamp);
  return c;
}

/** Paints only the things in front of a person whose feet are at `y`. */
export function paintInFront(staff: Staff, y: number): Canvas {
  const c = Canvas.of(MAP_W, MAP_H);
  // A thing with exactly the same y counts as behind the person.
  for (const p of things(staff)) if (p.y > y && !p.piece.passable) p.piece.draw(c.at(p.x, p.y));
  return c;
}

/** Returns 1 for each pixel on which a person can stand: indoor floor without anything on it. */
export function openFloor(staff: Staff): Uint8Array {
  // Starts with 0 everywhere, so places without a floor stay closed.
  const open = new Uint8Array(MAP_W * MAP_H);
  const fill = (x: number, y: number, w: number, h: number, value: number): void => {
    for (let row = Math.max(0, y); row < Math.min(MAP_H, y + h); row++)
      open.fill(value, row * MAP_W + Math.max(0, x), row * MAP_W + Math.min(MAP_W, x + w));
  };
  for (const { kind, x0, y0, x1, y1 } of FLOORS) fill(x0, y0, x1 - x0, y1 - y0, kind === 'grass' ? 0 : 1);
  // Closes the rows that the piece hides as well as those it stands on. With d 24, h 20 and y 200,
  // rows 156 to 199 are closed. This has to follow the floors, which would open them again.
  for (const { piece, x, y } of things(staff))
    if (!piece.passable) fill(x, y - piece.d - piece.h, piece.w, piece.d + piece.h, 0);
  return open;
}

/** Paints shadows to the lower right of things, because the light comes from the upper left. */
function paintShadows(c: Canvas, placed: Placed[]): void {
  // Collects the darkest shadow for each pixel first and tints once at the end. Tinting directly
  // would make overlapping shadows add up.
  const depth = new Uint8Array(c.w * c.h);
  for (const { piece, x, y } of placed) {
    if (piece.h === 0) continue;
    // Higher things cast longer shadows: h 20 gives 3 + 6 = 9 pixels, and from h 45 on the limit
    // of 16 applies.
    const reach = Math.min(16, 3 + Math.round(piece.h * 0.28));
    const left = x + 2;
    const right = x + piece.w + reach;
    const top = y - piece.d + Math.round(reach * 0.4);
    const bottom = y + 4;
    for (let py = Math.max(0, top); py < Math.min(c.h, bottom); py++)
      for (let px = Math.max(0, left); px < Math.min(c.w, right); px++) {
        if (piece.round) {
          const u = (px - (left + right) / 2) / ((right - left) / 2);
          const v = (py - (top + bottom) / 2) / ((bottom - top) / 2);
          if (u * u + v * v > 1) continue;
        }
        const edge = Math.min(right - px, bottom - py, px - left + 2);
        // Thins out the outer two pixels, so the shadow has a soft edge.
        const tones = edge <= 2 ? (dithered(px, py, edge / 3) ? 1 : 0) : 1;
        // One tone more close to the piece, so a pixel gets at most 2.
        const near = px < x + piece.w + 3 && py < y + 2 ? 1 : 0;
        const i = py * c.w + px;
        depth[i] = Math.max(depth[i]!, tones + near);
      }
  }
  depth.forEach((tones, i) => {
    if (tones) c.tint(i % c.w, Math.floor(i / c.w), -tones);
  });
}
