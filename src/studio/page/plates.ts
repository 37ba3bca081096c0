import type { Result } from '../../base/core/result.js';
import { runMaker } from './run_maker.js';

interface Piece {
  stl: string;
  /** The same with its colors. */
  colored?: string | null;
  name: string;
  count: number;
}

/** Several pieces are laid out on build plates; the first plate is the print file. One piece is its own. */
export async function onPlates(
  pieces: readonly Piece[],
  { title, bed }: { title: string; bed?: readonly number[] | null },
  tell: (line: string) => void,
): Promise<Result<{ stl: string; colored?: string | null; plates: number }>> {
  const total = pieces.reduce((sum, { count }) => sum + count, 0);
  if (total === 1) return { ok: true, ...pieces[0]!, plates: 1 };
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
  const plates = answer.files
    .filter(({ type, path }) => type === 'stl' && /plate_\d+\.stl$/i.test(path))
    .map(({ path }) => path)
    .sort((a, b) => a.localeCompare(b, 'en', { numeric: true }));
  const stl = plates[0] ?? answer.model?.stl;
  const colored = answer.files.find(({ path }) => /plate_1\.3mf$/i.test(path))?.path;
  return stl
    ? { ok: true, stl, colored, plates: Math.max(1, plates.length) }
    : { ok: false, error: "The plate wasn't saved. Try again." };
}
