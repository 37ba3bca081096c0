import { describe, expect, test } from 'vitest';
import { movedPoints, type Edit, type EditMesh, type ScenePart } from '../../editor/core/contract.js';
import { Clay, middlePlane } from './clay.js';
import { allEdges, connected } from './elements.js';
import { areaAround, faceMiddles, facesUnder, finerFor, painted, type Paintable } from './paint.js';
import { stuckJoints } from './needs.js';
import { colored, placed, addToQueue, type Part } from './parts.js';
import { fromMesh, shade } from './surface.js';

/** A cube of 10 mm. Each side has `n` by `n` faces, and sides that meet share the points along their edge. */
function cube(n: number): Paintable {
  const numbers = new Map<string, number>();
  const places: number[] = [];
  const corners: number[] = [];
  const point = (p: number[]) => {
    const key = p.join();
    if (!numbers.has(key)) {
      numbers.set(key, numbers.size);
      places.push(...p.map((v) => (10 * v) / n - 5));
    }
    return numbers.get(key)!;
  };
  for (let axis = 0; axis < 3; axis++)
    for (const side of [0, n])
      for (let u = 0; u < n; u++)
        for (let v = 0; v < n; v++) {
          const square = [
            [u, v],
            [u + 1, v],
            [u + 1, v + 1],
            [u, v + 1],
          ].map(([a, b]) => {
            const p = [0, 0, 0];
            [p[axis], p[(axis + 1) % 3], p[(axis + 2) % 3]] = [side, a, b];
            return point(p);
          });
          corners.push(...(side ? square : square.toReversed()));
        }
  const faces = corners.length / 4;
  const mesh: EditMesh = {
    places: Float32Array.from(places),
    corners: Int32Array.from(corners),
    sizes: new Uint16Array(faces).fill(4),
    colors: new Uint16Array(faces),
    triangles: new Int32Array(),
  };
  return fromMesh(mesh, [{ color: '#ff0000' }]) as Paintable;
}

const part = (surface: Paintable): Part => ({
  id: 'a',
  surface,
  matrix: [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1],
  record: {
    id: 'a',
    name: 'Cube',
    kind: 'mesh',
    faces: 6,
    points: 8,
    low: [0, 0, 0],
    high: [0, 0, 0],
    colors: [],
  } satisfies ScenePart,
});

test('a cube has twelve hard edges, three normals at each corner, and no separate pieces', () => {
  const surface = cube(1);
  const shaded = shade(surface);
  expect(shaded.edges).toHaveLength(24);
  expect(shaded.points).toHaveLength(24);
  expect(allEdges(surface.faces)).toHaveLength(24);
  expect(connected(surface.faces, new Set([0])).size).toBe(8);
  // All normals point outwards. Otherwise the light would come from inside.
  shaded.points.forEach((point, vertex) => {
    const out = [0, 1, 2].reduce(
      (sum, i) => sum + shaded.normals[3 * vertex + i] * surface.places[3 * point + i],
      0,
    );
    expect(out).toBeGreaterThan(0);
  });
});

test('a flat side is evenly lit up to its rounded edge, whatever triangles it is made of', () => {
  // A strip that bends down at x = 0. The large side only touches its corner with a narrow triangle.
  const strip = [0, 0, 0, 0, 10, 0, -1, 0, -0.3, -1, 10, -0.3];
  const side = [0.5, 0, 0, 50, 90, 0, 50, -40, 0];
  const tris = [0, 1, 2, 1, 3, 2, 0, 4, 1, 4, 5, 1, 4, 6, 5];
  const places = Float32Array.from([...strip, ...side]);
  const shaded = shade({ places, tris: Uint32Array.from(tris) } as never);
  for (const corner of tris.keys())
    if (corner > 5) expect(shaded.normals[3 * shaded.vertices[corner] + 2]).toBeGreaterThan(0.9999);
});

describe('clay', () => {
  const top = { at: [2, 0, 5], normal: [0, 0, 1], radius: 2.5, strength: 1 } as const;
  const height = (places: Float32Array) => {
    let most = -Infinity;
    for (let i = 2; i < places.length; i += 3) most = Math.max(most, places[i]);
    return most;
  };

  test('Draw changes one side of a wall but both sides of the middle, and Smooth evens it out again', () => {
    const surface = cube(20);
    const clay = new Clay(surface, shade(surface), 0);
    for (let i = 0; i < 4; i++) clay.dab('draw', top);
    const bump = height(clay.places);
    expect(bump).toBeGreaterThan(5.5);
    const { numbers, places } = clay.changes();
    const sides = [...numbers].map((_, i) => places[3 * i]);
    expect(Math.max(...sides)).toBeCloseTo(-Math.min(...sides));
    expect(movedPoints(numbers, places)).toHaveLength(16 * numbers.length);
    expect(surface.places).not.toContain(bump);
    for (let i = 0; i < 12; i++) clay.dab('smooth', top);
    expect(height(clay.places)).toBeLessThan(bump - 0.2);
  });

  test('Grab moves points by the whole distance since it began, not step by step', () => {
    const surface = cube(20);
    const clay = new Clay(surface, shade(surface), null);
    clay.grab(top);
    clay.pull([0, 0, 50]);
    clay.pull([0, 0, 3]);
    expect(height(clay.places)).toBeCloseTo(8);
  });

  test('with "Both sides alike" the middle moves no farther than without', () => {
    const surface = cube(20);
    const pulled = new Clay(surface, shade(surface), 0);
    pulled.grab({ ...top, at: [0, 0, 5] });
    pulled.pull([2, 0, 3]);
    expect(height(pulled.places)).toBeCloseTo(8);
    const [oneSide, bothSides] = [null, 0].map((mirror) => {
      const clay = new Clay(surface, shade(surface), mirror);
      clay.dab('draw', { ...top, at: [0, 0, 5] });
      return height(clay.places);
    });
    expect(bothSides).toBeCloseTo(oneSide);
  });

  test('the symmetry plane stays in place after one side was pulled', () => {
    const { places } = cube(10);
    const pulled = places.map((v, i) => (i % 3 === 0 && v > 4.9 ? 12 : v));
    const outside = ([x, y, z]: readonly number[]) =>
      Math.abs(Math.max(Math.abs(x), Math.abs(y), Math.abs(z)) - 5);
    expect(middlePlane(pulled, [3.5, 0], outside)).toBe(0);
    expect(
      middlePlane(
        places.map((v, i) => (i % 3 ? v : v + 40)),
        [40, 0],
        ([x, y, z]) => outside([x - 40, y, z]),
      ),
    ).toBe(40);
  });
});

test('the brush paints the faces under it, an area ends at hard edges, and unused colors are removed', () => {
  const surface = cube(4);
  const under = facesUnder(surface, faceMiddles(surface), [0, 0, 5], [0, 0, 1], 2);
  expect(under).toHaveLength(4);
  const { around } = shade(surface);
  const looks = [...surface.looks, { color: '#0000ff' }];
  const brushed = surface.faces.mesh.colors.slice();
  for (const face of under) brushed[face] = 1;
  const two = painted(surface, brushed, looks);
  expect(two.colors.reduce((sum, color) => sum + color, 0)).toBe(8);
  const rest = areaAround(two, around, surface.faces.mesh.sizes.length - 1);
  expect(rest).toHaveLength(12);
  const all = painted(two, new Uint16Array(96).fill(1), looks);
  expect(all.looks).toEqual([{ color: '#0000ff' }]);
  expect(all.colors.every((color) => color === 0)).toBe(true);
});

test('a small brush can paint a large part once its faces are as small as they can be', () => {
  const size = finerFor(1, 200, 200)!;
  expect(finerFor(1, size, 200)).toBeNull();
});

test('joints that are printed in place are reported as stuck after they were scaled down', () => {
  const gecko = part(cube(1));
  const scaled = (k: number, moves = true) => {
    const matrix = gecko.matrix.map((to, i) => (i < 12 ? k * to : to)) as unknown as Part['matrix'];
    return { ...gecko, matrix, record: { ...gecko.record, moves } };
  };
  const gap = scaled(0.5);
  // After "Fix model", which resizes the mesh itself.
  const fixed = { ...gecko, record: { ...gecko.record, moves: 0.5 } };
  expect(stuckJoints([scaled(1), scaled(1.5), scaled(0.5, false), gap, fixed])).toEqual([gap, fixed]);
});

test('quick edits update a part’s size immediately, and the engine only gets its last position', () => {
  const moved = placed(part(cube(1)), [2, 0, 0, 7, 0, 1, 0, 0, 0, 0, 1, 5, 0, 0, 0, 1]);
  expect(moved.record).toMatchObject({ low: [-3, -5, 0], high: [17, 5, 10] });
  expect(colored(moved, '#00ff00').record.colors).toEqual(['#00ff00']);
  const parts = ['a', 'b'].map((id) => ({ ...part(cube(1)), id }));
  const item = (id: string, x: number, up = 1) => ({
    id,
    matrix: [1, 0, 0, x, 0, up, 0, 0, 0, 0, up, 0, 0, 0, 0, 1],
  });
  const to = (...where: Parameters<typeof item>): Edit => ({ op: 'xform', items: [item(...where)] });
  const gone: Edit = { op: 'delete', ids: ['b'] };
  const done = [to('a', 1), to('b', 2), to('a', 3), gone, to('a', 4), to('a', 4, -1)];
  expect(done.reduce<Edit[]>((waiting, op) => addToQueue(waiting, op, parts), [])).toEqual([
    { op: 'xform', items: [item('b', 2), item('a', 3)] },
    gone,
    to('a', 4),
    // Turned over at the place that the part was moved to.
    to('a', 4, -1),
  ]);
});
