import { fields } from '../../../base/core/read.js';
import type { Rect } from '../../../desktop/back/api.js';

interface Bounds extends Rect {
  max: boolean;
}

/**
 * Returns where the window opens: at its last position if most of it would still be on a screen, else at a default
 * size.
 */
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
 * Returns the window's minimum size, which is never larger than the smallest screen. Windows applies the minimum to a
 * maximized window, too, so on a small laptop with large text, the lowest buttons would be below the screen.
 */
export function leastSize(areas: Required<Rect>[]): { minWidth: number; minHeight: number } {
  return {
    minWidth: Math.min(960, ...areas.map(({ width }) => width)),
    minHeight: Math.min(600, ...areas.map(({ height }) => height)),
  };
}
