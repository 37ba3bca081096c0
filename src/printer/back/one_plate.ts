import { readFile, writeFile } from 'node:fs/promises';
import { joined } from '../../editor/core/filaments.js';
import type { TriList } from '../../editor/core/mesh.js';
import { moved, onePlate } from '../../editor/core/on_plate.js';
import { around, sideBySide } from '../../editor/core/side_by_side.js';
import { readStl, stlBytes } from '../../editor/core/stl.js';
import type { Size } from '../../models/core/model.js';
import { UserError } from './user_error.js';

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
  const roomFor = ([w, d]: readonly number[]) => Math.min(wide - w, deep - d) / 2;
  const now = roomFor(around([whole]).size);
  if (now >= room) return now;
  const pieces = sideBySide(whole).map((f) => ({ f, ...around([f]) }));
  if (pieces.some(({ size: [w, d] }) => roomFor([w, d]) < 0 && roomFor([d, w]) < 0)) return now;
  const sizes = pieces.map(({ size }) => size);
  const spotsOn = (bed: [number, number]) => {
    const spots = onePlate(sizes, bed);
    return spots.size === sizes.length ? spots : null;
  };
  const spots = spotsOn([wide - 2 * room, deep - 2 * room]) ?? (now < 0 ? spotsOn([wide, deep]) : null);
  if (!spots && now >= 0) return now;
  if (!spots) throw new UserError(TOO_MANY, { code: 'TOO_MANY' });
  const laid = joined(pieces.map((piece, i) => moved(piece.f, piece, spots.get(i)!)));
  await writeFile(file, stlBytes(laid));
  return roomFor(around([laid]).size);
}
