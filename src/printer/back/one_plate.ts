import { readFile, writeFile } from 'node:fs/promises';
import { joined } from '../../editor/core/filaments.js';
import type { TriList } from '../../editor/core/mesh.js';
import { sideBySide } from '../../editor/core/side_by_side.js';
import { readStl, stlBytes } from '../../editor/core/stl.js';
import type { Size } from '../../models/core/model.js';
import { bounds, NO_CHANGE } from '../../workshop/core/place.js';
import { UserError } from './user_error.js';

/** Between two pieces, with room for a brim around each. */
const GAP = 8;
const TOO_MANY = `These pieces don't all fit on the plate at once. In Edit model, select the ones for the first plate and make their print file, then the others. If they are still one part, first click Cut, pick your printer and click "Split to fit".`;

/**
 * Turns what fits only the other way round, and lays loose pieces closer together where they reach beyond the plate as
 * they lie. Tries to leave that much `room` around them, and answers how much there is.
 */
export async function ontoPlate(file: string, [wide, deep]: Size, room = 0): Promise<number> {
  let whole: TriList;
  try {
    whole = readStl(await readFile(file));
  } catch {
    // The slicer will say what it thinks of it.
    return room;
  }
  const around = ([w, d]: readonly number[]) => Math.min(wide - w, deep - d) / 2;
  const now = around(boxOf(whole).size);
  if (now >= room) return now;
  const pieces = sideBySide([{ f: whole, hex: '' }]).map(([{ f }]) => ({ f, ...boxOf(f) }));
  if (pieces.some(({ size: [w, d] }) => around([w, d]) < 0 && around([d, w]) < 0)) return now;
  const sizes = pieces.map(({ size }) => size);
  const spots = packed(sizes, [wide - 2 * room, deep - 2 * room]) ?? (now < 0 && packed(sizes, [wide, deep]));
  if (!spots && now >= 0) return now;
  if (!spots) throw new UserError(TOO_MANY, { code: 'TOO_MANY' });
  const moved = pieces.map(({ f, low, size }, k) => {
    const { x, y, turned } = spots[k];
    const out = new Float32Array(f.length);
    for (let i = 0; i < f.length; i += 3) {
      const [px, py] = [f[i] - low[0], f[i + 1] - low[1]];
      out[i] = x + (turned ? size[1] - py : px);
      out[i + 1] = y + (turned ? px : py);
      out[i + 2] = f[i + 2];
    }
    return out;
  });
  const laid = joined(moved);
  await writeFile(file, stlBytes(laid));
  return around(boxOf(laid).size);
}

function boxOf(f: TriList): { low: readonly number[]; size: [number, number] } {
  const { low, high } = bounds(f, NO_CHANGE);
  return { low, size: [high[0] - low[0], high[1] - low[1]] };
}

interface Spot {
  x: number;
  y: number;
  turned: boolean;
}
/** From the left front corner to the right back one. */
type Room = [x0: number, y0: number, x1: number, y1: number];

/** The largest first, each where it leaves the least beside it; null when there isn't room for all. */
function packed(sizes: readonly [number, number][], [wide, deep]: [number, number]): Spot[] | null {
  const spots: Spot[] = [];
  // What lies at the edge needs no gap beyond it. The rooms may overlap.
  let rooms: Room[] = [[0, 0, wide + GAP, deep + GAP]];
  const order = sizes.map((_, i) => i).sort((a, b) => Math.max(...sizes[b]) - Math.max(...sizes[a]));
  for (const i of order) {
    let best: (Spot & { left: number; taken: Room }) | undefined;
    for (const turned of [false, true]) {
      const [w, d] = (turned ? sizes[i].toReversed() : sizes[i]).map((size) => size + GAP);
      for (const [x, y, x1, y1] of rooms) {
        const left = Math.min(x1 - x - w, y1 - y - d);
        if (left >= 0 && !(best && best.left <= left))
          best = { x, y, turned, left, taken: [x, y, x + w, y + d] };
      }
    }
    if (!best) return null;
    spots[i] = best;
    const [a, b, c, d] = best.taken;
    const parted = rooms.flatMap((room): Room[] => {
      const [x0, y0, x1, y1] = room;
      if (a >= x1 || c <= x0 || b >= y1 || d <= y0) return [room];
      const around: Room[] = [
        [x0, y0, a, y1],
        [c, y0, x1, y1],
        [x0, y0, x1, b],
        [x0, d, x1, y1],
      ];
      return around.filter((one) => one[2] - one[0] > GAP && one[3] - one[1] > GAP);
    });
    const holds = (o: Room, r: Room) => o[0] <= r[0] && o[1] <= r[1] && o[2] >= r[2] && o[3] >= r[3];
    rooms = parted.filter(
      (room, k) =>
        !parted.some((other, j) => j !== k && holds(other, room) && (j < k || !holds(room, other))),
    );
  }
  return spots;
}
