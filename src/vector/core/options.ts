import { fields } from '../../base/core/read.js';

/** What the owner chooses: the kind of work, and how finely the picture is followed. */

interface Preset {
  /** Whether one cut line goes around the whole design. */
  contour: boolean;
  /** The written files' name, small letters and hyphens only. */
  base: string;
  title: string;
}

export const PRESETS = {
  logo: { contour: false, base: 'logo', title: 'Logo as clean curves' },
  cut: { contour: false, base: 'cut-file', title: 'Cut file in layers' },
  sticker: { contour: true, base: 'sticker', title: 'Sticker with cut line' },
} satisfies Record<string, Preset>;

interface Detail {
  /** How far, in working pixels, edges are softened before colours are looked for. */
  blur: number;
  /** Colours closer than this Lab distance count as one. */
  dupDE: number;
  /** Passes of the majority filter. */
  smooth: number;
  /** The smallest piece kept, as a part of the picture and in mm² of the finished design. */
  speckRel: number;
  speckMm2: number;
  /** What the main tracer takes for a corner. */
  corner: number;
  length: number;
  splice: number;
}

export const DETAIL = {
  more: {
    blur: 2,
    dupDE: 12,
    smooth: 0,
    speckRel: 3e-6,
    speckMm2: 0.04,
    corner: 20,
    length: 7,
    splice: 55,
  },
  normal: {
    blur: 3,
    dupDE: 15,
    smooth: 1,
    speckRel: 1e-5,
    speckMm2: 0.1,
    corner: 24,
    length: 9,
    splice: 60,
  },
  less: {
    blur: 3,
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
  /** The sticker's space around the design in mm. */
  contour_mm: number;
  background: 'remove' | 'keep';
  detail: keyof typeof DETAIL;
  engine: 'auto' | 'vtracer' | 'imagetracer';
}

function number(value: unknown, otherwise: number, least: number, most: number): number {
  const read = typeof value === 'number' ? value : parseFloat(String(value));
  return Number.isFinite(read) ? Math.min(most, Math.max(least, read)) : otherwise;
}

function choice<T extends string>(value: unknown, allowed: readonly T[], otherwise: T): T {
  return allowed.find((one) => one === value) ?? otherwise;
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
