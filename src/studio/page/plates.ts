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
  /** The same with its colors. */
  colored?: string | null;
  name: string;
  count: number;
  /** What it is printed of. */
  material?: string;
}

/** What one print makes. */
interface Plate {
  stl: string;
  colored?: string | null;
  material?: string;
}

interface Layout {
  title: string;
  /** Without it, what the owner's printer has. */
  bed?: Size | null;
  /** What the owner calls the printer. */
  printer?: string;
}

/**
 * Several pieces are laid out on build plates, however many there are, and each plate is printed from one spool. One piece is
 * its own.
 */
export async function onPlates(
  pieces: readonly Piece[],
  layout: Layout,
  tell: (line: string) => void,
): Promise<Result<{ plates: Plate[] }>> {
  const plates: Plate[] = [];
  for (const material of new Set(pieces.map((piece) => piece.material))) {
    const same = pieces.filter((piece) => piece.material === material);
    const laid = await ofOneMaterial(same, layout, tell);
    if (!laid.ok) return laid;
    plates.push(...laid.plates.map((plate) => ({ ...plate, material })));
  }
  return { ok: true, plates };
}

async function ofOneMaterial(
  pieces: readonly Piece[],
  layout: Layout,
  tell: (line: string) => void,
): Promise<Result<{ plates: Plate[] }>> {
  const total = pieces.reduce((sum, { count }) => sum + count, 0);
  const [{ stl, colored }] = pieces as [Piece];
  const { title, bed } = layout;
  const way = await wayOnto(pieces, layout);
  if (total === 1 && way === 'whole') return { ok: true, plates: [{ stl, colored }] };
  tell(`Arranging ${total} pieces on the build plate…`);
  const plates: Plate[] = [];
  const runs = runsOf(pieces);
  for (let models = runs.shift(); models; models = runs.shift()) {
    const answer = await runMaker(
      {
        recipe: 'batch_plate',
        title,
        params: {
          ...(bed && { bed: 'custom', bed_w: bed[0], bed_d: bed[1], bed_h: bed[2] }),
          ...(way === 'split' && { split: true }),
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
    const made = answer.model?.plates ?? [];
    if (made.length === 0) return { ok: false, error: "The plate wasn't saved. Try again." };
    plates.push(...made.map((plate) => ({ stl: plate.stl!, colored: plate.threemf })));
  }
  return { ok: true, plates };
}

/**
 * Loose things that reach beyond the plate come closer together. What is larger, the owner may have cut before anything is made
 * of it.
 */
async function wayOnto(
  pieces: readonly Piece[],
  { bed, printer }: Layout,
): Promise<'whole' | 'loose' | 'split'> {
  let way: 'whole' | 'loose' = 'whole';
  for (const { stl, name } of pieces) {
    const about = await attempt(calls<PrinterCalls>('printer').about(stl, bed));
    if (about.ok && about.spread) way = 'loose';
    if (about.ok && about.over) {
      // Which one it was measured for isn't known to an owner of several who has picked none for this.
      const known = printer ? null : await attempt(calls<PrinterCalls>('printer').presets());
      const over = known?.ok ? misfit(about.over, printerModel(known.last.printer, known.plate)) : about.over;
      const agreed = await own.office.confirm({
        title: `It doesn't fit on ${printer ?? 'your printer'}`,
        text: `${name} is ${over}. "Split to fit" cuts it into pieces that do fit, with pegs to join them.`,
        yes: 'Split to fit',
        danger: false,
      });
      return agreed ? 'split' : way;
    }
  }
  return way;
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

/** Very detailed pieces, which are too much for the engine together. */
function halved(models: readonly Piece[]): Piece[][] {
  const [{ count }] = models as [Piece];
  const half = Math.ceil((models.length > 1 ? models.length : count) / 2);
  if (models.length > 1) return [models.slice(0, half), models.slice(half)];
  return count > 1 ? [half, count - half].map((some) => [{ ...models[0]!, count: some }]) : [];
}
