import type { Vec } from '../../editor/core/contract.js';
import { normalOf, triangleNormals, type Shaded, type Surface } from './surface.js';

export type Brush = 'grab' | 'draw' | 'smooth' | 'flatten' | 'inflate' | 'pinch';

interface Dab {
  /** In the part's own coordinates, like everything else here. */
  at: Vec;
  /** Points out of the surface. */
  normal: Vec;
  radius: number;
  /** 0 to 1. */
  strength: number;
  /** Whether the brush digs in instead of building up. */
  inward?: boolean;
}

/**
 * One stroke of a brush on a surface, from press to release. It changes a copy of the points, and keeps the shading's
 * normals up to date.
 */
export class Clay {
  readonly places: Float32Array;
  private readonly flat: Float32Array;
  private readonly touched: Uint8Array;
  private readonly marks: Marks;
  /** The points that the Grab brush holds: where they were, and how much they follow. */
  private held: { point: number; from: [number, number, number]; weight: number; mirrored: boolean }[] = [];

  constructor(
    private readonly surface: Surface,
    private readonly shaded: Shaded,
    /** The x of the symmetry plane, for strokes on both sides. Null for strokes on one side. */
    private readonly mirror: number | null,
  ) {
    this.places = surface.places.slice();
    this.flat = triangleNormals(this.places, surface.tris);
    this.touched = new Uint8Array(this.places.length / 3);
    this.marks = {
      points: new Uint8Array(this.touched.length),
      tris: new Uint8Array(surface.tris.length / 3),
    };
  }

  /** The changed points, for the engine. */
  changes(): { numbers: Int32Array; places: Float32Array } {
    const numbers: number[] = [];
    this.touched.forEach((yes, point) => yes && numbers.push(point));
    const places = new Float32Array(3 * numbers.length);
    numbers.forEach((point, i) => places.set(this.places.subarray(3 * point, 3 * point + 3), 3 * i));
    return { numbers: Int32Array.from(numbers), places };
  }

  /** One touch of the brush, and its mirror image. */
  dab(brush: Exclude<Brush, 'grab'>, dab: Dab): void {
    const { mirror } = this;
    const pulls = this.touch(brush, dab);
    if (mirror !== null) {
      const { at, normal } = dab;
      const other: Dab = {
        ...dab,
        at: [2 * mirror - at[0], at[1], at[2]],
        normal: [-normal[0], normal[1], normal[2]],
      };
      pulls.push(...this.touch(brush, other));
    }
    this.move(pulls);
  }

  private touch(brush: Exclude<Brush, 'grab'>, { at, normal, radius, strength, inward }: Dab): PointMove[] {
    const { places } = this;
    const found = this.near(at, radius, normal);
    const push = radius * 0.12 * strength * (inward ? -1 : 1);
    const middle = [0, 0, 0];
    let sum = 0;
    if (brush === 'flatten')
      for (const { point, weight } of found) {
        for (let i = 0; i < 3; i++) middle[i] += places[3 * point + i] * weight;
        sum += weight;
      }
    const height = middle.reduce((all, v, i) => all + (v / (sum || 1)) * normal[i], 0);
    const moveOf = (point: number, weight: number): Vec => {
      const p = this.at(point);
      if (brush === 'draw') return times(normal, push * weight);
      if (brush === 'inflate') return times(this.normal(point), push * weight);
      if (brush === 'flatten') {
        const above = p[0] * normal[0] + p[1] * normal[1] + p[2] * normal[2] - height;
        return times(normal, -above * weight * strength * 0.6);
      }
      if (brush === 'smooth') {
        const around = this.neighborAverage(point);
        return times([around[0] - p[0], around[1] - p[1], around[2] - p[2]], weight * strength);
      }
      const to = [at[0] - p[0], at[1] - p[1], at[2] - p[2]];
      const up = to[0] * normal[0] + to[1] * normal[1] + to[2] * normal[2];
      const aside = to.map((v, i) => v - up * normal[i]) as [number, number, number];
      return times(aside, weight * strength * 0.22 * (inward ? -1 : 1));
    };
    return found.map(({ point, weight }) => ({ point, weight, way: moveOf(point, weight) }));
  }

  /**
   * Near the middle, a touch and its mirror image can move the same point. It follows both, but goes no farther than
   * with one.
   */
  private move(pulls: readonly PointMove[]): void {
    const held = new Map<number, { sum: number; most: number }>();
    for (const { point, weight } of pulls) {
      const { sum, most } = held.get(point) ?? { sum: 0, most: 0 };
      held.set(point, { sum: sum + weight, most: Math.max(most, weight) });
    }
    for (const { point, way } of pulls) {
      const { sum, most } = held.get(point)!;
      for (let i = 0; i < 3; i++) this.places[3 * point + i] += (way[i] * most) / sum;
    }
    this.refresh([...held.keys()]);
  }

  /** Begins a stroke of the Grab brush: holds the points under it, so that `pull` can move them. */
  grab({ at, radius }: Pick<Dab, 'at' | 'radius'>): void {
    const hold = (middle: Vec, mirrored: boolean) =>
      this.near(middle, radius).map(({ point, weight }) => ({
        point,
        weight,
        mirrored,
        from: [...this.places.subarray(3 * point, 3 * point + 3)] as [number, number, number],
      }));
    this.held = hold(at, false);
    if (this.mirror !== null) this.held.push(...hold([2 * this.mirror - at[0], at[1], at[2]], true));
  }

  /** Moves the held points this far from where they were grabbed. */
  pull([x, y, z]: Vec): void {
    for (const { point, from } of this.held) this.places.set(from, 3 * point);
    this.move(
      this.held.map(({ point, weight, mirrored }) => ({
        point,
        weight,
        way: times([mirrored ? -x : x, y, z], weight),
      })),
    );
  }

  /**
   * Points within the radius. Those near the middle get more weight. With a normal, points on the far side of a wall
   * are left out.
   */
  private near(at: Vec, radius: number, normal?: Vec): { point: number; weight: number }[] {
    const { places } = this;
    const found: { point: number; weight: number }[] = [];
    const limit = radius * radius;
    for (let p = 0, point = 0; p < places.length; p += 3, point++) {
      const x = places[p] - at[0];
      const y = places[p + 1] - at[1];
      const z = places[p + 2] - at[2];
      const distance = x * x + y * y + z * z;
      if (distance >= limit) continue;
      if (normal) {
        const pointNormal = this.normal(point);
        if (pointNormal[0] * normal[0] + pointNormal[1] * normal[1] + pointNormal[2] * normal[2] < -0.2)
          continue;
      }
      found.push({ point, weight: (1 - distance / limit) ** 2 });
    }
    return found;
  }

  private normal(point: number): Vec {
    const { starts, list } = this.shaded.around;
    const sum: [number, number, number] = [0, 0, 0];
    for (let i = starts[point]; i < starts[point + 1]; i++) {
      const t = list[i] - (list[i] % 3);
      sum[0] += this.flat[t];
      sum[1] += this.flat[t + 1];
      sum[2] += this.flat[t + 2];
    }
    const length = Math.hypot(...sum) || 1;
    return [sum[0] / length, sum[1] / length, sum[2] / length];
  }

  private neighborAverage(point: number): Vec {
    const { starts, list } = this.shaded.around;
    const { tris } = this.surface;
    const sum: [number, number, number] = [0, 0, 0];
    let count = 0;
    for (let i = starts[point]; i < starts[point + 1]; i++) {
      const t = list[i] - (list[i] % 3);
      for (let k = 0; k < 3; k++) {
        const other = 3 * tris[t + k];
        if (tris[t + k] === point) continue;
        sum[0] += this.places[other];
        sum[1] += this.places[other + 1];
        sum[2] += this.places[other + 2];
        count++;
      }
    }
    return count ? [sum[0] / count, sum[1] / count, sum[2] / count] : this.at(point);
  }

  private at(point: number): Vec {
    return [this.places[3 * point], this.places[3 * point + 1], this.places[3 * point + 2]];
  }

  private refresh(points: readonly number[]): void {
    refreshNormals(this.surface.tris, this.shaded, this.places, this.flat, points, this.marks);
    for (const point of points) this.touched[point] = 1;
  }
}

/** How a touch of the brush moves a point, and with how much weight. */
interface PointMove {
  point: number;
  weight: number;
  way: Vec;
}

const times = (way: Vec, by: number): Vec => [way[0] * by, way[1] * by, way[2] * by];

/**
 * Finds the symmetry plane: of these candidates, the one that mirrors the surface onto itself best. The middle of the
 * surface isn't good enough, because pulling at one side moves it.
 */
export function middlePlane(
  places: Float32Array,
  planes: readonly number[],
  /** The distance from a point to the surface. */
  far: (at: Vec) => number,
): number {
  const step = 3 * Math.ceil(places.length / 3 / 300);
  const off = planes.map((plane) => {
    const distances: number[] = [];
    for (let p = 0; p < places.length; p += step)
      distances.push(far([2 * plane - places[p], places[p + 1], places[p + 2]]));
    // The median, because half of the surface may have been reshaped.
    return distances.toSorted((a, b) => a - b)[distances.length >> 1] ?? 0;
  });
  const least = Math.min(...off);
  return planes[off.findIndex((distance) => distance <= least * 1.05 + 1e-4)];
}

/** Marks what was already visited. Everything is 0 between two calls. */
interface Marks {
  points: Uint8Array;
  tris: Uint8Array;
}

/** Updates the normals around points that have moved. `flat` has the normals of the triangles. */
function refreshNormals(
  tris: Uint32Array,
  { around, vertices, normals }: Shaded,
  places: Float32Array,
  flat: Float32Array,
  points: readonly number[],
  marks: Marks,
): void {
  const { starts, list } = around;
  const near: number[] = [];
  const bent: number[] = [];
  for (const point of points)
    for (let i = starts[point]; i < starts[point + 1]; i++) {
      const t = list[i] - (list[i] % 3);
      if (marks.tris[t / 3]) continue;
      marks.tris[t / 3] = 1;
      bent.push(t / 3);
      normalOf(places, tris, t, flat);
      for (let k = t; k < t + 3; k++)
        if (!marks.points[tris[k]]) {
          marks.points[tris[k]] = 1;
          near.push(tris[k]);
        }
    }
  for (const triangle of bent) marks.tris[triangle] = 0;
  for (const point of near) {
    marks.points[point] = 0;
    const [from, to] = [starts[point], starts[point + 1]];
    for (let i = from; i < to; i++) {
      const v = 3 * vertices[list[i]];
      normals[v] = normals[v + 1] = normals[v + 2] = 0;
    }
    for (let i = from; i < to; i++) {
      const corner = list[i];
      const t = corner - (corner % 3);
      const v = 3 * vertices[corner];
      normals[v] += flat[t];
      normals[v + 1] += flat[t + 1];
      normals[v + 2] += flat[t + 2];
    }
    for (let i = from; i < to; i++) {
      const v = 3 * vertices[list[i]];
      const length = Math.hypot(normals[v], normals[v + 1], normals[v + 2]) || 1;
      normals[v] /= length;
      normals[v + 1] /= length;
      normals[v + 2] /= length;
    }
  }
}
