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
 * Changes an STL file so that all of it fits on the plate: turns pieces that fit only the other way around, and moves
 * loose pieces closer together. Tries to leave `room` mm on each side, and returns how much room there is.
 */
export async function ontoPlate(file: string, [wide, deep]: Size, room = 0): Promise<number> {
  let whole: TriList;
  try {
    whole = readStl(await readFile(file));
  } catch {
    // Leave an unreadable file to the slicer, which says what is wrong with it.
    return room;
  }
  const roomFor = ([w, d]: readonly number[]) => Math.min(wide - w, deep - d) / 2;
  const roomNow = roomFor(around([whole]).size);
  if (roomNow >= room) return roomNow;
  const pieces = sideBySide(whole).map((f) => ({ f, ...around([f]) }));
  if (pieces.some(({ size: [w, d] }) => roomFor([w, d]) < 0 && roomFor([d, w]) < 0)) return roomNow;
  const sizes = pieces.map(({ size }) => size);
  const spotsOn = (bed: [number, number]) => {
    const spots = onePlate(sizes, bed);
    return spots.size === sizes.length ? spots : null;
  };
  const spots = spotsOn([wide - 2 * room, deep - 2 * room]) ?? (roomNow < 0 ? spotsOn([wide, deep]) : null);
  if (!spots && roomNow >= 0) return roomNow;
  if (!spots) throw new UserError(TOO_MANY, { code: 'TOO_MANY' });
  const laid = joined(pieces.map((piece, i) => moved(piece.f, piece, spots.get(i)!)));
  await writeFile(file, stlBytes(laid));
  return roomFor(around([laid]).size);
}
