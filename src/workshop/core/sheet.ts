import type { Surface } from './surface.js';

type Triangles = Pick<Surface, 'places' | 'tris'>;

/** Edges with a face on one side only. */
function openEdges({ places, tris }: Triangles): Iterable<[number, number]> {
  const count = places.length / 3;
  const open = new Map<number, [number, number]>();
  for (let t = 0; t < tris.length; t += 3)
    for (let i = 0; i < 3; i++) {
      const [from, to] = [tris[t + i], tris[t + ((i + 1) % 3)]];
      const key = Math.min(from, to) * count + Math.max(from, to);
      if (!open.delete(key)) open.set(key, [from, to]);
    }
  return open.values();
}

export const hasOpenEdges = (net: Triangles): boolean => [...openEdges(net)].length > 0;

/**
 * Whether a surface is a sheet without thickness, which no slicer can print. Slicers can close small holes and even the
 * open rim of a bowl. A sheet has a much longer border for its area.
 */
export function isSheet({ places, tris }: Triangles): boolean {
  let area = 0;
  for (let t = 0; t < tris.length; t += 3) {
    const corners = [tris[t], tris[t + 1], tris[t + 2]];
    const [a, b, c] = corners.map((p) => [places[3 * p], places[3 * p + 1], places[3 * p + 2]]);
    const u = b.map((v, i) => v - a[i]);
    const w = c.map((v, i) => v - a[i]);
    area += Math.hypot(u[1] * w[2] - u[2] * w[1], u[2] * w[0] - u[0] * w[2], u[0] * w[1] - u[1] * w[0]) / 2;
  }
  const open = [...openEdges({ places, tris })];
  // Edges that are connected count as one border.
  const leader = new Map<number, number>();
  const find = (p: number): number => {
    let top = p;
    while ((leader.get(top) ?? top) !== top) top = leader.get(top)!;
    leader.set(p, top);
    return top;
  };
  for (const [a, b] of open) leader.set(find(a), find(b));
  const lengths = new Map<number, number>();
  for (const [a, b] of open) {
    const length = Math.hypot(...[0, 1, 2].map((i) => places[3 * a + i] - places[3 * b + i]));
    lengths.set(find(a), (lengths.get(find(a)) ?? 0) + length);
  }
  const longest = Math.max(0, ...lengths.values());
  return area > 0 && longest ** 2 > 10 * area;
}
