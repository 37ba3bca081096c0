import type { Recipe, Spool } from '../core/book.js';

interface SliceNumbers {
  grams: number;
  hours: number;
  colors: { grams: number | null; hex: string | null }[];
}

/** The recipe with what a sliced file says of one piece. */
export function withSlice(
  { colors }: Pick<Recipe, 'colors'>,
  slice: SliceNumbers,
  spools: readonly Pick<Spool, 'id' | 'hex'>[],
): Partial<Recipe> {
  const { hours, grams } = slice;
  const [first] = spools;
  if (slice.colors.length > 1 && first) {
    const spoolFor = (hex: string | null, place: number) =>
      spools.find((spool) => spool.hex === hex?.toLowerCase()) ?? spools[place] ?? spools.at(-1)!;
    return {
      hours,
      colors: slice.colors.map((color, i) => ({ spool: spoolFor(color.hex, i).id, grams: color.grams ?? 0 })),
    };
  }
  const spool = colors[0]?.spool ?? first?.id;
  return { hours, ...(grams > 0 && spool && { colors: [{ spool, grams }] }) };
}
