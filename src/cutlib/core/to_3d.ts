import type { CutTemplate } from './catalog.js';

export interface Print3d {
  /** What the design becomes, for the button. Example: "3D sign". */
  word: string;
  mm: number;
  /** Values for the fields of the Studio's logo maker. */
  params: Record<string, string | number>;
  stencil: number;
}

interface Kind {
  word: string;
  range: [least: number, most: number];
  kind: string;
  more?: Record<string, string>;
}

const KINDS = {
  cutter: { word: 'Cookie cutter', range: [30, 200], kind: 'cookie_cutter' },
  coaster: { word: '3D coaster', range: [70, 150], kind: 'coaster' },
  magnet: { word: 'Fridge magnet', range: [25, 150], kind: 'magnet' },
  keychain: { word: '3D keychain', range: [25, 100], kind: 'keychain' },
  sign: { word: '3D sign', range: [50, 300], kind: 'sign', more: { sign_shape: 'outline' } },
} satisfies Record<string, Kind>;

/** Returns the name of the logo maker's size field: "sign_size" for a sign, but "cutter_size" for a cookie cutter. */
const sizeField = (kind: string): string => `${kind.replace('cookie_', '')}_size`;

const within = (mm: number, [least, most]: readonly [number, number]): number =>
  Math.min(most, Math.max(least, Math.round(mm) || 0));

/**
 * Returns what a design becomes as a 3D print of about the same size: a cookie cutter, coaster, magnet or keychain,
 * or else a sign.
 */
export function to3d({ id, name, cat }: Pick<CutTemplate, 'id' | 'name' | 'cat'>, size: number): Print3d {
  const about = `${id} ${name}`.toLowerCase();
  const isKeychain = size <= 100 && (cat === 'jewelry' || /keychain|\btag\b/.test(about));
  const kind: Kind = /cookie[ -]cutter/.test(about)
    ? KINDS.cutter
    : about.includes('coaster')
      ? KINDS.coaster
      : about.includes('magnet')
        ? KINDS.magnet
        : isKeychain
          ? KINDS.keychain
          : KINDS.sign;
  const mm = within(size, kind.range);
  return {
    word: kind.word,
    mm,
    params: { kind: kind.kind, ...kind.more, [sizeField(kind.kind)]: mm },
    stencil: within(size, [30, 400]),
  };
}
