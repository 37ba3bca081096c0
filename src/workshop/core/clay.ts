import type { Vec } from '../../editor/core/contract.js';
import { normalOf, triangleNormals, type Shaded, type Surface } from './surface.js';

export type Brush = 'grab' | 'draw' | 'smooth' | 'flatten' | 'inflate' | 'pinch';

interface Dab {
  /** In the part's own space, as is everything else here. */
  at: Vec;
  /** Out of the surface. */
  normal: Vec;
  radius: number;
  /** 0 to 1. */
  strength: number;
  /** Digs instead of building up. */
  inward?: boolean;
}

/**
 * A surface under the hands: one stroke, from press to release. It works on a copy of the places, and keeps the
 * normals of the shading up to date as it goes.
 */
export class Clay {
  readonly places: Float32Array;
  private readonly flat: Float32Array;
  private readonly touched: Uint8Array;
  private readonly marks: Marks;
  /** Points that a grab holds, where they were, and how firmly. */
  private held: { point: number; from: [number, number, number]; weight: number; mirrored: boolean }[] = [];

  constructor(
    private readonly surface: Surface,
    private readonly shaded: Shaded,
    /** Where left becomes right, for strokes on both sides. */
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

  private touch(brush: Exclude<Brush, 'grab'>, { at, normal, radius, strength, inward }: Dab): Pull[] {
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
    const way = (point: number, weight: number): Vec => {
      const p = this.at(point);
      if (brush === 'draw') return times(normal, push * weight);
      if (brush === 'inflate') return times(this.normal(point), push * weight);
      if (brush === 'flatten') {
        const above = p[0] * normal[0] + p[1] * normal[1] + p[2] * normal[2] - height;
        return times(normal, -above * weight * strength * 0.6);
      }
      if (brush === 'smooth') {
        const around = this.between(point);
        return times([around[0] - p[0], around[1] - p[1], around[2] - p[2]], weight * strength);
      }
      const to = [at[0] - p[0], at[1] - p[1], at[2] - p[2]];
      const up = to[0] * normal[0] + to[1] * normal[1] + to[2] * normal[2];
      const aside = to.map((v, i) => v - up * normal[i]) as [number, number, number];
      return times(aside, weight * strength * 0.22 * (inward ? -1 : 1));
    };
    return found.map(({ point, weight }) => ({ point, weight, way: way(point, weight) }));
  }

  /** Near the middle both hands hold the same point: it follows both, but goes no farther than with one. */
  private move(pulls: readonly Pull[]): void {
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

  /** Takes hold of what lies under the brush. */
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

  /** As far from where it was taken as the hand is. */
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

  /** Points within the radius, the more the nearer to its middle. With a normal, none on the far side of a wall. */
  private near(at: Vec, radius: number, normal?: Vec): { point: number; weight: number }[] {
    const { places } = this;
    const found: { point: number; weight: number }[] = [];
    const most = radius * radius;
    for (let p = 0, point = 0; p < places.length; p += 3, point++) {
      const x = places[p] - at[0];
      const y = places[p + 1] - at[1];
      const z = places[p + 2] - at[2];
      const far = x * x + y * y + z * z;
      if (far >= most) continue;
      if (normal) {
        const own = this.normal(point);
        if (own[0] * normal[0] + own[1] * normal[1] + own[2] * normal[2] < -0.2) continue;
      }
      found.push({ point, weight: (1 - far / most) ** 2 });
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
    const long = Math.hypot(...sum) || 1;
    return [sum[0] / long, sum[1] / long, sum[2] / long];
  }

  /** The middle of a point's neighbors. */
  private between(point: number): Vec {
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

/** What one hand does to a point, and how firmly it holds it. */
interface Pull {
  point: number;
  weight: number;
  way: Vec;
}

const times = (way: Vec, by: number): Vec => [way[0] * by, way[1] * by, way[2] * by];

/**
 * Where left becomes right: of these places the one whose mirror image lies best on the surface. The middle of what
 * is there won't do, because a pull at one side moves it.
 */
export function middlePlane(
  places: Float32Array,
  planes: readonly number[],
  /** From a place to the surface. */
  far: (at: Vec) => number,
): number {
  const step = 3 * Math.ceil(places.length / 3 / 300);
  const off = planes.map((plane) => {
    const all: number[] = [];
    for (let p = 0; p < places.length; p += step)
      all.push(far([2 * plane - places[p], places[p + 1], places[p + 2]]));
    // Half of it may have been reshaped.
    return all.toSorted((a, b) => a - b)[all.length >> 1] ?? 0;
  });
  const least = Math.min(...off);
  return planes[off.findIndex((one) => one <= least * 1.05 + 1e-4)];
}

/** For telling what was looked at already; all zero in between. */
interface Marks {
  points: Uint8Array;
  tris: Uint8Array;
}

/** Mends the shading around points that moved. `flat` are the triangles' own normals. */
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
      const long = Math.hypot(normals[v], normals[v + 1], normals[v + 2]) || 1;
      normals[v] /= long;
      normals[v + 1] /= long;
      normals[v + 2] /= long;
    }
  }
}
