import type { Level, MotionRequest } from '../../../motion/core/spec.js';

export type Options = readonly (readonly [id: string, label: string])[];
export interface Preset {
  id: string;
  label: string;
  about: string;
  /** Set if the preset only works with a figure. */
  figure?: true;
  /** Further choices of this preset. `field` is the field of the request that they set. */
  more?: readonly { field: string; label: string; options: Options }[];
  request: MotionRequest;
}

const CLOTH = {
  field: 'color',
  label: 'Cloth',
  options: [
    ['red', 'Red'],
    ['white', 'White'],
    ['black', 'Black'],
    ['blue', 'Blue'],
    ['gold', 'Gold'],
  ],
} as const;

/** Each preset makes something good enough to post. The settings below it are optional. */
export const PRESETS: readonly Preset[] = [
  {
    id: 'still',
    label: 'Photo',
    about: 'One studio photo.',
    request: { kind: 'still' },
  },
  {
    id: 'fly',
    label: 'Fly in',
    about: 'The parts fly in one by one.',
    request: { kind: 'logo', motion: 'fly' },
    more: [
      {
        field: 'from',
        label: 'From',
        options: [
          ['left', 'The left'],
          ['right', 'The right'],
          ['top', 'Above'],
          ['back', 'Behind'],
        ],
      },
    ],
  },
  {
    id: 'bounce',
    label: 'Bounce',
    about: 'Falls and bounces into place.',
    request: { kind: 'logo', motion: 'bounce' },
  },
  {
    id: 'assemble',
    label: 'Comes together',
    about: 'Pieces gather into the model.',
    request: { kind: 'logo', motion: 'assemble' },
  },
  {
    id: 'shatter',
    label: 'Shatters',
    about: 'Breaks into pieces.',
    request: { kind: 'logo', motion: 'shatter' },
  },
  {
    id: 'path',
    label: 'Float',
    about: 'Floats along a path. Loops.',
    request: { kind: 'logo', motion: 'path' },
    more: [
      {
        field: 'path',
        label: 'Along',
        options: [
          ['circle', 'A circle'],
          ['figure8', 'An eight'],
          ['wave', 'A wave'],
          ['arc', 'An arc'],
        ],
      },
    ],
  },
  {
    id: 'drop',
    label: 'Drop',
    about: 'Falls onto the table, as in life.',
    request: { kind: 'drop', apart: true },
  },
  {
    id: 'unveil',
    label: 'Unveil',
    about: 'A cloth is lifted off it.',
    request: { kind: 'cloth', cloth: 'unveil' },
    more: [CLOTH],
  },
  {
    id: 'drape',
    label: 'Drape',
    about: 'A cloth sinks over it.',
    request: { kind: 'cloth', cloth: 'drape' },
    more: [CLOTH],
  },
  ...(['wave', 'walk', 'run', 'dance'] as const).map((clip): Preset => ({
    id: clip,
    label: { wave: 'Wave', walk: 'Walk', run: 'Run', dance: 'Dance' }[clip],
    about: 'Your figure moves.',
    figure: true,
    request: { kind: 'clip', clip },
  })),
  {
    id: 'pose',
    label: 'From pose to pose',
    about: 'You pick the poses.',
    figure: true,
    request: { kind: 'pose', loop: true },
  },
];

export const LOOKS: Options = [
  ['studio', 'Studio'],
  ['white', 'White'],
  ['dark', 'Dark'],
  ['sunset', 'Sunset'],
  ['neon', 'Neon'],
  ['outdoor', 'Outdoors'],
];
export const CAMERAS: Options = [
  ['three_quarter', 'From the side a little'],
  ['front', 'From the front'],
  ['side', 'From the side'],
  ['low', 'From below'],
  ['top', 'From above'],
  ['close', 'Close up'],
];
export const MOVES: Options = [
  ['still', 'Stands still'],
  ['orbit', 'Glides around it'],
  ['push', 'Comes closer'],
  ['turntable', 'Once all the way round'],
];
export const SIZES: Options = [
  ['tall', 'Upright, for phones'],
  ['square', 'Square'],
  ['480p', 'Wide, small'],
  ['720p', 'Wide'],
  ['1080p', 'Wide, large'],
];
export const POSES: Options = [
  ['current', 'As it stands now'],
  ['standing', 'Standing'],
  ['relaxed', 'Relaxed'],
  ['hips', 'Hands on hips'],
  ['wave', 'Waving'],
  ['crossed', 'Arms crossed'],
  ['walk', 'Walking'],
  ['run', 'Running'],
  ['sit', 'Sitting'],
  ['hero', 'Hero'],
  ['hold', 'Holding something'],
  ['grip2', 'Both hands on a grip'],
  ['think', 'Thinking'],
];
export const LEVELS: readonly (readonly [Level, string, string])[] = [
  ['full', 'Full', 'for close-ups'],
  ['medium', 'Medium', 'for most games'],
  ['light', 'Light', 'for phones and crowds'],
];
