import type { Result } from '../../base/core/result.js';
import { ONE_RUN } from '../core/channels.js';
import { runMaker } from './run_maker.js';

interface Piece {
  stl: string;
  /** The same with its colors. */
  colored?: string | null;
  name: string;
  count: number;
}

/** What one print makes. */
interface Plate {
  stl: string;
  colored?: string | null;
}

/**
 * Several pieces are laid out on build plates, however many there are. One piece is its own. `split` cuts what is larger
 * than the plate.
 */
export async function onPlates(
  pieces: readonly Piece[],
  { title, bed, split }: { title: string; bed?: readonly number[] | null; split?: boolean },
  tell: (line: string) => void,
): Promise<Result<{ plates: Plate[] }>> {
  const total = pieces.reduce((sum, { count }) => sum + count, 0);
  const [{ stl, colored }] = pieces as [Piece];
  if (total === 1 && !split) return { ok: true, plates: [{ stl, colored }] };
  tell(`Arranging ${total} pieces on the build plate…`);
  const plates: Plate[] = [];
  const runs = runsOf(pieces);
  for (let models = runs.shift(); models; models = runs.shift()) {
    const answer = await runMaker(
      {
        recipe: 'batch_plate',
        title,
        params: {
          ...(bed && { bed: 'custom', bed_w: bed[0]!, bed_d: bed[1]!, bed_h: bed[2]! }),
          ...(split && { split }),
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
