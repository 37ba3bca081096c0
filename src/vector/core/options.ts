import { fields } from '../../base/core/read.js';

/** The options of Image to SVG: what to make, and how closely to follow the picture. */

interface Preset {
  /** Whether one cut line goes around the whole design. */
  contour: boolean;
  /** File name of the results, without the extension. Only lowercase letters and hyphens. */
  base: string;
  title: string;
}

export const PRESETS = {
  logo: { contour: false, base: 'logo', title: 'Logo as clean curves' },
  cut: { contour: false, base: 'cut-file', title: 'Cut file in layers' },
  sticker: { contour: true, base: 'sticker', title: 'Sticker with cut line' },
} satisfies Record<string, Preset>;

interface Detail {
  /** How far edges may be blurred, in pixels. They are made sharp before colors are counted. */
  blurredEdge: number;
  /** Colors closer than this Lab distance count as one. */
  dupDE: number;
  /** Number of passes of the majority filter. */
  smooth: number;
  /** The smallest piece that is kept, as a share of the picture and in mm² of the finished design. */
  speckRel: number;
  speckMm2: number;
  /**
   * The outline gets a corner where it turns by at least `corner` degrees, if the turn (in radians) times the shorter
   * adjacent edge (in pixels) reaches `length`. From `splice` degrees on, shorter edges are enough.
   */
  corner: number;
  length: number;
  splice: number;
}

export const DETAIL = {
  more: {
    blurredEdge: 2,
    dupDE: 12,
    smooth: 0,
    speckRel: 3e-6,
    speckMm2: 0.04,
    corner: 20,
    length: 7,
    splice: 55,
  },
  normal: {
    blurredEdge: 3,
    dupDE: 15,
    smooth: 1,
    speckRel: 1e-5,
    speckMm2: 0.1,
    corner: 24,
    length: 9,
    splice: 60,
  },
  less: {
    blurredEdge: 3,
    dupDE: 20,
    smooth: 2,
    speckRel: 5e-5,
    speckMm2: 0.6,
    corner: 30,
    length: 12,
    splice: 65,
  },
} satisfies Record<string, Detail>;

const CHOICES = {
  preset: Object.keys(PRESETS) as (keyof typeof PRESETS)[],
  background: ['remove', 'keep'] as const,
  detail: Object.keys(DETAIL) as (keyof typeof DETAIL)[],
  engine: ['auto', 'vtracer', 'imagetracer'] as const,
};

export interface VectorOptions {
  preset: keyof typeof PRESETS;
  colors: number;
  /** The design's longer side in mm. */
  size: number;
  /** Space between the design and a sticker's cut line, in mm. */
  contour_mm: number;
  background: 'remove' | 'keep';
  detail: keyof typeof DETAIL;
  engine: 'auto' | 'vtracer' | 'imagetracer';
}

function number(value: unknown, fallback: number, least: number, most: number): number {
  const parsed = typeof value === 'number' ? value : parseFloat(String(value));
  return Number.isFinite(parsed) ? Math.min(most, Math.max(least, parsed)) : fallback;
}

function choice<T extends string>(value: unknown, allowed: readonly T[], fallback: T): T {
  return allowed.find((option) => option === value) ?? fallback;
}

export function options(from: unknown): VectorOptions {
  const o = fields(from);
  return {
    preset: choice(o.preset, CHOICES.preset, 'logo'),
    colors: Math.round(number(o.colors, 4, 2, 8)),
    size: number(o.size, 100, 10, 1000),
    contour_mm: number(o.contour_mm, 3, 0.5, 15),
    background: choice(o.background, CHOICES.background, 'remove'),
    detail: choice(o.detail, CHOICES.detail, 'normal'),
    engine: choice(o.engine, CHOICES.engine, 'auto'),
  };
}
