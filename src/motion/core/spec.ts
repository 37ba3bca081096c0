import { isRecord, type Fields } from '../../base/core/result.js';

/** The allowed values of a request. The first one is the default. */
const CHOICES = {
  look: ['studio', 'white', 'dark', 'sunset', 'neon', 'outdoor'],
  camera: ['three_quarter', 'front', 'side', 'low', 'top', 'close'],
  move: ['still', 'orbit', 'push', 'turntable'],
  quality: ['quick', 'best'],
  size: ['720p', '480p', '1080p', 'square', 'tall'],
  ease: ['smooth', 'linear', 'in', 'out'],
  clip: ['walk', 'run', 'wave', 'dance'],
  motion: ['fly', 'bounce', 'shatter', 'assemble', 'path'],
  from: ['left', 'right', 'top', 'back'],
  path: ['circle', 'wave', 'figure8', 'arc'],
  cloth: ['drape', 'unveil'],
  color: ['red', 'white', 'black', 'blue', 'gold'],
  hands: ['auto', 'open', 'relaxed', 'fist', 'grip'],
} as const;
type Choice = { [K in keyof typeof CHOICES]: (typeof CHOICES)[K][number] };

export const KINDS = ['pose', 'clip', 'logo', 'drop', 'cloth', 'still'] as const;
const POSES = [
  'current',
  'standing',
  'relaxed',
  'hips',
  'wave',
  'crossed',
  'walk',
  'run',
  'sit',
  'hero',
  'hold',
  'grip2',
  'think',
] as const;
/** The range of each slider in degrees. */
const SLIDERS: Readonly<Record<string, readonly [number, number]>> = {
  head_turn: [-60, 60],
  head_tilt: [-30, 30],
  head_nod: [-30, 30],
  arm_l: [-30, 150],
  arm_r: [-30, 150],
  elbow: [-20, 100],
  stride: [-45, 45],
  twist: [-45, 45],
};

export interface Studio extends Pick<Choice, 'look' | 'camera' | 'move' | 'quality' | 'size'> {
  fps: 24 | 30;
  /** Leave out the background. Only for photos. */
  transparent: boolean;
}

export interface KeyPose extends Pick<Choice, 'hands' | 'ease'> {
  pose: (typeof POSES)[number];
  sliders: Record<string, number>;
  /** How many seconds the pose is held. `move` is how many seconds it takes to get into the pose. */
  hold: number;
  move: number;
}

export type MotionSpec = { seconds: number; studio: Studio } & (
  | { kind: 'pose'; part: string; loop: boolean; keys: KeyPose[] }
  | { kind: 'clip'; part: string; clip: Choice['clip']; amount: number; speed: number }
  | ({ kind: 'logo'; pieces: number; ids: string[] } & Pick<Choice, 'motion' | 'from' | 'path'>)
  | { kind: 'drop'; ids: string[]; apart: boolean; bounce: number }
  | { kind: 'cloth'; cloth: Choice['cloth']; color: Choice['color'] }
  | { kind: 'still' }
);

/** The same as `MotionSpec`, but the page can leave out values that have a default. */
export type MotionRequest = {
  [K in MotionSpec['kind']]: { kind: K } & Partial<
    Omit<Extract<MotionSpec, { kind: K }>, 'studio' | 'keys'>
  > & {
      studio?: Partial<Studio>;
      keys?: (Partial<KeyPose> & { pose: KeyPose['pose'] })[];
    };
}[MotionSpec['kind']];

const ID = /^[\w-]{1,40}$/;

function choiceOf<K extends keyof Choice>(name: K, given: Fields): Choice[K] {
  const words: readonly unknown[] = CHOICES[name];
  return (words.includes(given[name]) ? given[name] : CHOICES[name][0]) as Choice[K];
}

function within(value: unknown, low: number, high: number, otherwise: number): number {
  return typeof value === 'number' && Number.isFinite(value)
    ? Math.min(high, Math.max(low, value))
    : otherwise;
}

const ids = (value: unknown) =>
  Array.isArray(value)
    ? value.filter((id): id is string => typeof id === 'string' && ID.test(id)).slice(0, 200)
    : [];

function keyPose(given: unknown): KeyPose | null {
  if (!isRecord(given) || !(POSES as readonly unknown[]).includes(given.pose)) return null;
  const pulled = isRecord(given.sliders) ? given.sliders : {};
  const sliders = Object.entries(SLIDERS).flatMap(([name, [low, high]]) => {
    const value = within(pulled[name], low, high, NaN);
    return Number.isNaN(value) ? [] : [[name, value] as const];
  });
  return {
    pose: given.pose as KeyPose['pose'],
    hands: choiceOf('hands', given),
    sliders: Object.fromEntries(sliders),
    hold: within(given.hold, 0, 5, 0.5),
    move: within(given.move, 0.2, 5, 1),
    ease: choiceOf('ease', given),
  };
}

/** Returns the request with only the known fields and every value in its range, or null if it isn't valid. */
export function cleanSpec(given: unknown): MotionSpec | null {
  if (!isRecord(given)) return null;
  const kind = KINDS.find((known) => known === given.kind);
  const wanted = isRecord(given.studio) ? given.studio : {};
  const all = {
    seconds: within(given.seconds, 1, 12, 4),
    studio: {
      look: choiceOf('look', wanted),
      camera: choiceOf('camera', wanted),
      move: choiceOf('move', wanted),
      quality: choiceOf('quality', wanted),
      size: choiceOf('size', wanted),
      fps: wanted.fps === 30 ? (30 as const) : (24 as const),
      transparent: wanted.transparent === true,
    },
  };
  const part = typeof given.part === 'string' && ID.test(given.part) ? given.part : null;
  switch (kind) {
    case 'pose': {
      const keys = Array.isArray(given.keys) ? given.keys.map(keyPose) : [];
      if (!part || keys.length < 2 || keys.length > 8 || keys.includes(null)) return null;
      return { kind, ...all, part, loop: given.loop === true, keys: keys as KeyPose[] };
    }
    case 'clip':
      if (!part) return null;
      return {
        kind,
        ...all,
        part,
        clip: choiceOf('clip', given),
        amount: within(given.amount, 0.3, 1, 1),
        speed: within(given.speed, 0.5, 2, 1),
      };
    case 'logo':
      return {
        kind,
        ...all,
        motion: choiceOf('motion', given),
        from: choiceOf('from', given),
        path: choiceOf('path', given),
        pieces: Math.round(within(given.pieces, 6, 60, 24)),
        ids: ids(given.ids),
      };
    case 'drop':
      return {
        kind,
        ...all,
        ids: ids(given.ids),
        apart: given.apart === true,
        bounce: within(given.bounce, 0, 0.9, 0.4),
      };
    case 'cloth':
      return { kind, ...all, cloth: choiceOf('cloth', given), color: choiceOf('color', given) };
    case 'still':
      return { kind, ...all };
    default:
      return null;
  }
}

export const LEVELS = ['full', 'medium', 'light'] as const;
export type Level = (typeof LEVELS)[number];

export interface GameOptions {
  levels: readonly Level[];
  tex?: 512 | 1024 | 2048;
  /** Save fine details as a normal map. */
  normal?: boolean;
  /** `life` makes a figure as tall as a person. `printed` keeps everything in its printed size. */
  scale?: 'life' | 'printed';
  ids?: readonly string[];
}

export function cleanGame(given: unknown): Required<GameOptions> {
  const { levels, tex, normal, scale, ids: chosen }: Fields = isRecord(given) ? given : {};
  const asked: unknown[] = Array.isArray(levels) ? levels : [];
  return {
    levels: LEVELS.filter((level) => asked.includes(level)),
    tex: tex === 512 || tex === 2048 ? tex : 1024,
    normal: normal !== false,
    scale: scale === 'life' ? 'life' : 'printed',
    ids: ids(chosen),
  };
}
