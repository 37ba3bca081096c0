import type { Vec } from '../../editor/core/contract.js';

/** The position of a part at one moment of a preview. The real video is made by the engine. */
interface PreviewPosition {
  move: Vec;
  /** Degrees around an upright axis through the part's own middle. */
  turn: number;
}

export type ViewMotion = 'fly' | 'bounce' | 'assemble' | 'shatter' | 'path' | 'drop';

const clamp = (v: number) => Math.min(1, Math.max(0, v));
const WAYS: Readonly<Record<string, Vec>> = {
  left: [-1, 0, 0],
  right: [1, 0, 0],
  top: [0, 0, 1],
  back: [0, 1, 0.3],
};

/** `t` runs from 0 to 1. `size` is the model's diagonal. `out` leads from the model's middle to the part's middle. */
export function positionAt(
  motion: ViewMotion,
  t: number,
  part: { i: number; of: number; out: Vec },
  size: number,
  from = 'left',
): PreviewPosition {
  const late = part.i / Math.max(1, part.of);
  const along = (way: Vec, by: number): Vec => [way[0] * by, way[1] * by, way[2] * by];
  switch (motion) {
    case 'fly': {
      const v = clamp((t * 1.5 - 0.5 * late) / 0.8) - 1;
      const near = 1 + 2.2 * v ** 3 + 1.2 * v * v;
      return { move: along(WAYS[from] ?? WAYS.left, size * 2.2 * (1 - near)), turn: 0 };
    }
    case 'bounce':
    case 'drop':
      return { move: [0, 0, size * 1.1 * bounceHeight(clamp(t * 1.3 - 0.25 * late))], turn: 0 };
    case 'path':
      return {
        move: along([Math.sin(2 * Math.PI * t), Math.cos(2 * Math.PI * t) - 1, 0], size * 0.45),
        turn: 0,
      };
    default: {
      const away = clamp(((motion === 'shatter' ? t : 1 - t) - 0.15) / 0.85);
      const length = Math.hypot(...part.out) || 1;
      const [x, y, z] = along(part.out, (size * 0.75 * away) / length);
      return { move: [x, y, Math.max(0, z)], turn: away * 140 * (part.i % 2 ? 1 : -1) };
    }
  }
}

/** The bounces of a ball that falls from a height of 1, while `t` runs from 0 to 1. */
const BOUNCES = [
  { start: 0.36, duration: 0.34, height: 0.3 },
  { start: 0.7, duration: 0.2, height: 0.09 },
  { start: 0.9, duration: 0.1, height: 0.02 },
];
function bounceHeight(t: number): number {
  if (t < BOUNCES[0].start) return 1 - (t / BOUNCES[0].start) ** 2;
  const { start, duration, height } = BOUNCES.findLast((bounce) => t >= bounce.start)!;
  const part = Math.min(1, (t - start) / duration);
  return height * 4 * part * (1 - part);
}
