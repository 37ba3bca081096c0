import { createReadStream } from 'node:fs';

/** Plastic that is laid down without a break, in one layer. All numbers are in mm. */
interface Strand {
  bottom: number;
  top: number;
  filament: number;
  /** A strand of the same part that isn't higher. The lowest strand of a part has none, and counts its filament. */
  lower?: Strand;
}

/** Plastic or a plate this far below a part catches it, as in joints that print in place. */
const GAP = 0.5;
/**
 * A part falls down if it gets higher than this, and takes more filament, before it touches the rest of the print. In
 * 350 sliced designs that need no supports, tails and eyes hang free for up to 1.6 mm, and slivers that take 1 mm of
 * filament for longer. Hands, weapons and chins of figures hang free for 2.2 mm and more.
 */
const FALLS = { height: 2, filament: 2 };
/** A line in the air that leads on to another wall is hardly longer than the straight way. That of an arm comes back. */
const BRIDGE = 0.98;

/** Strands are compared in cells of this size, so those of neighboring walls touch. */
const CELL = 0.4;
const ROW = 1024;
const AROUND = [0, -ROW, ROW].flatMap((row) => [row, row - 1, row + 1]);

const inRow = (at: number) => at & (ROW - 1);
/** The number of a larger area, with sides of 16 cells. */
const areaOf = (column: number, row: number) => (inRow(row) >> 4) * ROW + (inRow(column) >> 4);

/** The start of a layer with its height, or a move with the filament that it lays down. */
const LINES = /^(?:;Z:([\d.]+)|G1 X([-\d.]+) Y([-\d.]+)(?: E([\d.]+))?)/gm;

/** Whether a part begins in mid-air, in G-code that PrusaSlicer has made with the settings of `prusaIni`. */
export async function beginsInMidAir(gcode: string): Promise<boolean> {
  const cells = Array.from<Strand | undefined>({ length: ROW * ROW });
  /** The top of the plastic below this layer, by area. */
  const below = new Map<number, number>();
  const reached = new Set<number>();
  let layer: Strand[] = [];
  let strand: Strand | undefined;
  /** Where this line has left the plastic below, and its length since then. */
  let free: { x: number; y: number; length: number } | undefined;
  let [x, y, bottom, top, rest] = [0, 0, 0, 0, ''];
  for await (const piece of createReadStream(gcode, 'latin1')) {
    const text = rest + piece;
    const end = text.lastIndexOf('\n') + 1;
    rest = text.slice(end);
    for (const [, z, toX, toY, filament] of text.slice(0, end).matchAll(LINES)) {
      if (z) {
        if (layer.some((part) => falls(lowest(part), top))) return true;
        for (const area of reached) below.set(area, top);
        reached.clear();
        [layer, strand, bottom, top] = [[], undefined, top, Number(z)];
        continue;
      }
      const [fromX, fromY] = [x, y];
      [x, y] = [Number(toX) / CELL, Number(toY) / CELL];
      if (!filament && free) return true;
      if (!filament) strand = undefined;
      if (!filament || !top) continue;
      // A bridge ends above a wall, however long it is. An arm ends with nothing below it for at least 6 mm around.
      const area = areaOf(x, y);
      const hangs = bottom > GAP && !AROUND.some((step) => below.get(area + step)! >= bottom - GAP);
      if (hangs) free ??= { x: fromX, y: fromY, length: 0 };
      if (free) free.length += Math.hypot(x - fromX, y - fromY);
      if (free && !hangs) {
        if (Math.hypot(x - free.x, y - free.y) < BRIDGE * free.length) return true;
        free = undefined;
      }
      if (!strand) layer.push((strand = { bottom, top, filament: 0 }));
      let part = lowest(strand);
      part.filament += Number(filament);
      const steps = Math.ceil(Math.max(Math.abs(x - fromX), Math.abs(y - fromY))) || 1;
      for (let i = 0; i <= steps; i++) {
        const column = inRow(fromX + ((x - fromX) * i) / steps);
        const row = inRow(fromY + ((y - fromY) * i) / steps);
        const at = row * ROW + column;
        if (cells[at] === strand) continue;
        // The neighbors of a part that stands on the plate are joined to it in the next layer. That takes half the time.
        for (const step of part.bottom > GAP ? AROUND : []) {
          const near = cells[at + step];
          if (near && near.top >= bottom - GAP) part = joined(lowest(near), part);
        }
        cells[at] = strand;
        reached.add(areaOf(column, row));
      }
    }
  }
  return false;
}

const falls = ({ bottom, filament }: Strand, top: number) =>
  bottom > GAP && top - bottom > FALLS.height && filament > FALLS.filament;

function lowest(strand: Strand): Strand {
  while (strand.lower) {
    // Shortens the way for the next time.
    strand.lower = strand.lower.lower ?? strand.lower;
    strand = strand.lower;
  }
  return strand;
}

function joined(a: Strand, b: Strand): Strand {
  if (a === b) return a;
  const [low, high] = a.bottom <= b.bottom ? [a, b] : [b, a];
  high.lower = low;
  low.filament += high.filament;
  return low;
}
