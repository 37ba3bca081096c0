import type { Result } from '../../base/core/result.js';
import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import type { Size } from '../../models/core/model.js';
import type { PrinterCalls } from '../../printer/core/channels.js';
import { printerModel } from '../../printer/core/tables.js';
import { misfit } from '../../workshop/core/fit.js';
import { ONE_RUN } from '../core/channels.js';
import { own } from './own.js';
import { runMaker } from './run_maker.js';

interface Piece {
  stl: string;
  /** A file of the same model with its colors. */
  colored?: string | null;
  name: string;
  count: number;
  /** The material that the piece is printed in. */
  material?: string;
  /** The color of its filament, or all its colors, such as "Navy + White". */
  color?: string;
  /** The color on a plate with several filaments, if the piece has no colored file. */
  hex?: string;
}

/** The files of one build plate. */
interface Plate {
  stl: string;
  colored?: string | null;
  material?: string;
  /** Missing if all pieces take the same filament. */
  color?: string;
}

interface Layout {
  title: string;
  /** The size that can be printed. If missing, that of the owner's printer. */
  bed?: Size | null;
  /** The owner's name for the printer. */
  printer?: string;
}

/**
 * Arranges the pieces of an order on as many build plates as they need. Most printers hold one spool, so pieces share a
 * plate only if they take the same filament. Pieces with several colors share it if they have the same ones. Then the
 * owner can change the spool for all of them at once, and a printer that changes it by itself wastes the least filament.
 * A single piece that fits is its own plate.
 */
export async function onPlates(
  pieces: readonly Piece[],
  layout: Layout,
  tell: (line: string) => void,
): Promise<Result<{ plates: Plate[] }>> {
  const plates: Plate[] = [];
  const filamentOf = ({ material, color }: Piece) => `${material} ${color}`;
  const filaments = new Set(pieces.map(filamentOf));
  for (const filament of filaments) {
    const alike = pieces.filter((piece) => filamentOf(piece) === filament);
    const arranged = await ofOneFilament(alike, layout, tell);
    if (!arranged.ok) return arranged;
    const { material, color } = alike[0]!;
    const spool = { material, ...(filaments.size > 1 && { color }) };
    plates.push(...arranged.plates.map((plate) => ({ ...plate, ...spool })));
  }
  return { ok: true, plates };
}

async function ofOneFilament(
  pieces: readonly Piece[],
  layout: Layout,
  tell: (line: string) => void,
): Promise<Result<{ plates: Plate[] }>> {
  const total = pieces.reduce((sum, { count }) => sum + count, 0);
  const [{ stl, colored }] = pieces as [Piece];
  const { title, bed } = layout;
  const fit = await fitOf(pieces, layout);
  if (total === 1 && fit === 'whole') return { ok: true, plates: [{ stl, colored }] };
  tell(`Arranging ${total} pieces on the build plate…`);
  const plates: Plate[] = [];
  const runs = runsOf(pieces);
  for (let models = runs.shift(); models; models = runs.shift()) {
    const answer = await runMaker(
      {
        recipe: 'batch_plate',
        title,
        params: {
          as_sold: true,
          ...(bed && { bed: 'custom', bed_w: bed[0], bed_d: bed[1], bed_h: bed[2] }),
          ...(fit === 'split' && { split: true }),
        },
        models,
      },
      tell,
    );
    const parts = !answer.ok && answer.tooMuch ? halved(models) : [];
    runs.unshift(...parts);
    if (parts.length > 0) continue;
    if (!answer.ok)
      return { ok: false, error: answer.error || "The pieces couldn't be arranged on the plate." };
    const newPlates = answer.model?.plates ?? [];
    if (newPlates.length === 0) return { ok: false, error: "The plate wasn't saved. Try again." };
    plates.push(...newPlates.map((plate) => ({ stl: plate.stl!, colored: plate.threemf })));
  }
  return { ok: true, plates };
}

/**
 * Returns how the pieces get onto the plate: 'whole' as they are, 'loose' if the separate parts of a piece have to
 * move closer together, and 'split' if a piece is too large and the owner agrees to cut it.
 */
async function fitOf(
  pieces: readonly Piece[],
  { bed, printer }: Layout,
): Promise<'whole' | 'loose' | 'split'> {
  let fit: 'whole' | 'loose' = 'whole';
  for (const { stl, name } of pieces) {
    const measures = await attempt(calls<PrinterCalls>('printer').about(stl, bed));
    if (measures.ok && measures.spread) fit = 'loose';
    if (measures.ok && measures.over) {
      // If no printer was picked for this, the message names the one that the piece was measured for, because the
      // owner may have several.
      const presets = printer ? null : await attempt(calls<PrinterCalls>('printer').presets());
      const misfitText = presets?.ok
        ? misfit(measures.over, printerModel(presets.last.printer, presets.plate))
        : measures.over;
      const agreed = await own.office.confirm({
        title: `It doesn't fit on ${printer ?? 'your printer'}`,
        text: `${name} is ${misfitText}. "Split to fit" cuts it into pieces that do fit, with pegs to join them.`,
        yes: 'Split to fit',
        danger: false,
      });
      return agreed ? 'split' : fit;
    }
  }
  return fit;
}

function runsOf(pieces: readonly Piece[]): Piece[][] {
  const models = pieces.flatMap((piece) => {
    const rows = Math.ceil(piece.count / ONE_RUN.copies);
    return Array.from({ length: rows }, (_, i) => ({
      ...piece,
      count: Math.min(ONE_RUN.copies, piece.count - i * ONE_RUN.copies),
    }));
  });
  const runs = Math.ceil(models.length / ONE_RUN.models);
  return Array.from({ length: runs }, (_, i) => models.slice(i * ONE_RUN.models, (i + 1) * ONE_RUN.models));
}

/**
 * Divides the pieces into two runs, because very detailed ones can be too much for the engine at once. Returns an
 * empty list for a single piece.
 */
function halved(models: readonly Piece[]): Piece[][] {
  const [{ count }] = models as [Piece];
  const half = Math.ceil((models.length > 1 ? models.length : count) / 2);
  if (models.length > 1) return [models.slice(0, half), models.slice(half)];
  return count > 1 ? [half, count - half].map((some) => [{ ...models[0]!, count: some }]) : [];
}
