import type { Vec } from '../../editor/core/contract.js';

/** Where a part is on its way, for a first look in the view; the engine films the real thing. */
interface OnTheWay {
  move: Vec;
  /** Degrees around an upright axis through its own middle. */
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

/** `t` runs from 0 to 1; `size` is the model's diagonal, `out` the part's place seen from the model's middle. */
export function onTheWay(
  motion: ViewMotion,
  t: number,
  part: { i: number; of: number; out: Vec },
  size: number,
  from = 'left',
): OnTheWay {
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
      return { move: [0, 0, size * 1.1 * bounced(clamp(t * 1.3 - 0.25 * late))], turn: 0 };
    case 'path':
      return {
        move: along([Math.sin(2 * Math.PI * t), Math.cos(2 * Math.PI * t) - 1, 0], size * 0.45),
        turn: 0,
      };
    default: {
      const away = clamp(((motion === 'shatter' ? t : 1 - t) - 0.15) / 0.85);
      const long = Math.hypot(...part.out) || 1;
      const [x, y, z] = along(part.out, (size * 0.75 * away) / long);
      return { move: [x, y, Math.max(0, z)], turn: away * 140 * (part.i % 2 ? 1 : -1) };
    }
  }
}

/** The height of a ball that falls from 1 and jumps three times: when, how long, how high. */
const JUMPS = [
  [0.36, 0.34, 0.3],
  [0.7, 0.2, 0.09],
  [0.9, 0.1, 0.02],
];
function bounced(t: number): number {
  if (t < JUMPS[0][0]) return 1 - (t / JUMPS[0][0]) ** 2;
  const [start, long, high] = JUMPS.findLast(([from]) => t >= from)!;
  const part = Math.min(1, (t - start) / long);
  return high * 4 * part * (1 - part);
}
