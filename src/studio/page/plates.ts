import type { Result } from '../../base/core/result.js';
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

/** Several pieces are laid out on build plates. One piece is its own. */
export async function onPlates(
  pieces: readonly Piece[],
  { title, bed }: { title: string; bed?: readonly number[] | null },
  tell: (line: string) => void,
): Promise<Result<{ plates: Plate[] }>> {
  const total = pieces.reduce((sum, { count }) => sum + count, 0);
  const [{ stl, colored }] = pieces as [Piece];
  if (total === 1) return { ok: true, plates: [{ stl, colored }] };
  tell(`Arranging ${total} pieces on the build plate…`);
  const answer = await runMaker(
    {
      recipe: 'batch_plate',
      title,
      ...(bed && { params: { bed: 'custom', bed_w: bed[0]!, bed_d: bed[1]!, bed_h: bed[2]! } }),
      models: [...pieces],
    },
    tell,
  );
  if (!answer.ok)
    return { ok: false, error: answer.error || "The pieces couldn't be arranged on the plate." };
  const paths = answer.files.map(({ path }) => path);
  const plates = paths
    .filter((path) => /plate_\d+\.stl$/i.test(path))
    .sort((a, b) => a.localeCompare(b, 'en', { numeric: true }))
    .map((plate) => ({ stl: plate, colored: paths.find((path) => path === plate.replace(/stl$/i, '3mf')) }));
  if (plates.length === 0 && answer.model?.stl) plates.push({ stl: answer.model.stl, colored: undefined });
  return plates.length > 0
    ? { ok: true, plates }
    : { ok: false, error: "The plate wasn't saved. Try again." };
}
