/**
 * Whether a word from the AI is a key of this table. Check this before every lookup, because a plain object also has
 * members such as `toString`.
 */
export function has<T extends object>(table: T, key: unknown): key is keyof T {
  return typeof key === 'string' && Object.hasOwn(table, key);
}

const MM = 1;
const CM = 10;
const INCH = 25.4;
export const UNITS: Readonly<Record<string, number>> = Object.freeze({
  ...Object.fromEntries(
    ['mm', 'millimeter', 'millimeters', 'millimetre', 'millimetres'].map((word) => [word, MM]),
  ),
  ...Object.fromEntries(
    ['cm', 'centimeter', 'centimeters', 'centimetre', 'centimetres'].map((word) => [word, CM]),
  ),
  ...Object.fromEntries(['in', 'inch', 'inches', '"'].map((word) => [word, INCH])),
});

export const MAX_STEPS = 4;
export const AXES = ['X', 'Y', 'Z'] as const;
export const SIDES = ['bottom', 'top', 'left', 'right', 'front', 'back'] as const;
export const CONN = Object.freeze({ none: 'flat', flat: 'flat', pegs: 'pegs', magnets: 'magnets' } as const);
/** Disc magnets: diameter and height in millimeters. */
export const MAGNETS = ['6x2', '8x3', '10x2', '10x3'] as const;
export const DIMS = ['height', 'width', 'depth', 'longest'] as const;

/** What the helper suggests when it can't do something itself, by the closest tool. */
export const TOOLS = Object.freeze({
  paint: 'Try the Paint tab at the top of the 3D view to color it.',
  sculpt: 'Try the Sculpt tab at the top of the 3D view to shape it by hand.',
  library: 'Try the Library on the left for ready parts like hair, hats and props.',
  pose: 'Try Pose on the left to change how the figure stands.',
  text: 'Try Add on the left, then 3D text.',
  cad: 'Try the Part maker on the left for exact parts, screws and brackets.',
  motion: 'Try Motion to make it move.',
  round: "Try Round edges in the part's settings.",
  print: 'Try Print to send it to your printer.',
  slice: 'Try Cut on the left to cut it exactly where you want.',
  joint: 'Try Magnets & pegs on the left to place them by hand.',
  settings:
    'Select the part, then click "Change the settings" on the right. What was cut, shaped or painted by hand is gone then.',
  none: '',
});

export const CAN =
  "I can cut a model in half or at a size, cut a starter figure's arm, leg or head off, add magnet pockets, pegs or holes, resize, move, turn, mirror, drop it on the bed, simplify it, add resin supports, or measure it.";

/** The joints where starter figures can be cut. If the AI names none, the first one is used. */
export const LIMBS: Readonly<Record<'arm' | 'hand' | 'leg' | 'foot' | 'head', readonly string[]>> =
  Object.freeze({
    arm: ['shoulder', 'elbow', 'wrist'],
    hand: ['wrist'],
    leg: ['hip', 'knee', 'ankle'],
    foot: ['ankle'],
    head: ['neck'],
  });

export const QUESTIONS = Object.freeze({
  side: "Which one: the figure's own left or right?",
  part: 'Which part do you mean? Click it in the list on the right, or pick below.',
  size: 'How big should it be? Pick a size below, or say one, like "2 inches tall" or "60 mm wide".',
});
export type Question = keyof typeof QUESTIONS;
