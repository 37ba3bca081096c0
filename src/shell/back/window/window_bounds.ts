import { fields } from '../../../base/core/read.js';
import type { Rect } from '../../../desktop/back/api.js';

interface Bounds extends Rect {
  max: boolean;
}

/** Where the window opens: where it was, when most of it would still be on a screen. */
export function windowBounds(saved: unknown, areas: Required<Rect>[]): Bounds {
  const was = fields(saved);
  const [x, y, width, height] = [was.x, was.y, was.width, was.height].map((n) =>
    typeof n === 'number' ? n : NaN,
  ) as [number, number, number, number];
  const fits = areas.some(
    (a) => x >= a.x - 40 && y >= a.y - 10 && x < a.x + a.width - 200 && y < a.y + a.height - 120,
  );
  if (fits && width >= 900 && height >= 560)
    return { x, y, width: Math.min(width, 4000), height: Math.min(height, 3000), max: was.max === true };

  const primary = areas[0]!;
  return {
    width: Math.min(1600, primary.width - 40),
    height: Math.min(1000, primary.height - 30),
    max: primary.width < 1400 || primary.height < 820,
  };
}

/**
 * Windows keeps a maximised window that large, too: on a small laptop with large text, its lowest buttons would lie below
 * the screen.
 */
export function leastSize(areas: Required<Rect>[]): { minWidth: number; minHeight: number } {
  return {
    minWidth: Math.min(960, ...areas.map(({ width }) => width)),
    minHeight: Math.min(600, ...areas.map(({ height }) => height)),
  };
}
