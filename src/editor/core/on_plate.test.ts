/*
 * Merges separate shapes into one mesh, as if they came from a single STL, and checks that
 * `ontoPlates` takes them apart and packs them again. Each shape's filament travels along as
 * paint, so it can still be recognized after the split. The checks compare bounding boxes and
 * don't depend on the order of the things or on their exact spots. The last test covers models
 * that must keep their positions.
 */
import { expect, test } from 'vitest';
import { isSpread, ontoPlates } from './on_plate.js';
import type { Size } from '../../models/core/model.js';
import type { PrintPart } from './print_model.js';

const BED: Size = [200, 200, 200];
/** Two triangles that stand on the plate. Their corners are 32-bit floats, as in an STL. */
function standing(x: number, y: number, wide: number, deep = wide, filament = 1): PrintPart {
  const verts = Float32Array.from([x, y, 0, x + wide, y, 0, x + wide, y + deep, 0, x, y + deep, 9]);
  return { name: 'Part', filament, verts, tri: Uint32Array.of(0, 1, 2, 0, 2, 3) };
}
/** Merges all parts into one, as an STL does. */
const joined = (parts: PrintPart[]): PrintPart => ({
  ...parts[0]!,
  verts: Float32Array.from(parts.flatMap(({ verts }) => [...verts])),
  tri: Uint32Array.from(parts.flatMap(({ tri }, i) => [...tri].map((corner) => corner + 4 * i))),
  paint: Uint8Array.from(parts.flatMap(({ filament }) => [filament, filament])),
});
/**
 * Gives the lowest and highest x and y of each group of parts. Coordinates lie in threes, so `i %
 * 3` picks the axis.
 */
const boxes = (parts: readonly PrintPart[][]) =>
  parts.map((own) => {
    const along = (axis: number) => own.flatMap(({ verts }) => [...verts].filter((_, i) => i % 3 === axis));
    return [0, 1].map((axis) => [Math.min(...along(axis)), Math.max(...along(axis))] as const);
  });

// The last value of each case is the expected number of plates. Every thing takes its size plus
// the gap of 8, on a plate that counts as 208 wide. Squares of 150 take 158 and leave no room for
// a second, while squares of 90 take 98, so two fit in each direction.
test.each([
  [
    'ten plates',
    Array.from({ length: 10 }, (_, i) => standing(240.3 * (i % 4), -240 * Math.floor(i / 4), 150)),
    10,
  ],
  [
    'things that fit on one plate when they are closer together',
    [0, 1, 2, 3].map((i) => standing(240 * i, 0, 90)),
    1,
  ],
  ['things that only fit when turned', [0, 1, 2].map((i) => standing(240 * i, 0, 60, 190)), 1],
  [
    'one thing that is larger than the plate',
    [standing(0, 0, 90), standing(300, 0, 400, 20), standing(900, 0, 90)],
    2,
  ],
])(
  'loose things that reach beyond the plate are separated and moved closer together: %s',
  (_, parts, plates) => {
    const all = joined(parts.map((part, i) => ({ ...part, filament: 1 + (i % 3) })));
    expect(
      isSpread(
        Float32Array.from([...all.tri].flatMap((i) => [...all.verts.subarray(3 * i, 3 * i + 3)])),
        BED,
      ),
    ).toBe(true);
    const laid = ontoPlates({ filaments: [], things: [{ parts: [all] }] }, BED);
    // `plates` is left out if one is enough.
    expect(laid.plates ?? 1).toBe(plates);
    const filaments = laid.things.map(({ parts: [own] }) => own!.paint![0]!);
    // The split numbers things by their place in the raster, not by their order in `parts`, so
    // both lists are sorted first.
    expect(filaments.toSorted((a, b) => a - b)).toEqual(
      parts.map((_part, i) => 1 + (i % 3)).toSorted((a, b) => a - b),
    );
    const found = boxes(laid.things.map((thing) => thing.parts));
    found.forEach((one, i) =>
      found.slice(0, i).forEach((other) => {
        // A negative value means that the two overlap along that axis. Being apart along one axis
        // is enough, hence the maximum of both.
        const gaps = [0, 1].map((axis) =>
          Math.max(one[axis]![0] - other[axis]![1], other[axis]![0] - one[axis]![1]),
        );
        // The gap is 8; the margin allows for rounding in the coordinates.
        expect(Math.max(...gaps)).toBeGreaterThan(7.9);
      }),
    );
    // Several plates lie beside each other, so only a single plate has to stay within 200.
    if (plates > 1) return;
    const [across, back] = [0, 1].map((axis) => found.flatMap((one) => one[axis]!));
    expect(Math.max(...across!) - Math.min(...across!)).toBeLessThanOrEqual(200);
    expect(Math.max(...back!) - Math.min(...back!)).toBeLessThanOrEqual(200);
  },
);

test('a model that fits on the plate stays as it is, and so does a single thing that is too large', () => {
  const set = { filaments: [], things: [{ parts: [standing(0, 0, 90), standing(100, 0, 90)] }] };
  // `toBe` demands the same object, not an equal copy.
  expect(ontoPlates(set, BED)).toBe(set);
  // The small square lies within the shadow of the long one, so both count as one thing and there
  // is nothing to separate.
  const sign = { filaments: [], things: [{ parts: [standing(0, 0, 400, 60), standing(10, 10, 30, 30, 2)] }] };
  expect(ontoPlates(sign, BED)).toBe(sign);
  // With `apart`, loose pieces become separate things even if they fit.
  const apart = ontoPlates(set, BED, true);
  expect(apart.things.map(({ parts }) => boxes([parts]))).toEqual(
    set.things[0]!.parts.map((part) => boxes([[part]])),
  );
});
