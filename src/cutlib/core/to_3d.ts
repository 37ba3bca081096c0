import type { CutTemplate } from './catalog.js';

export interface Print3d {
  /** What it becomes, for the button. */
  word: string;
  mm: number;
  /** The logo maker's fields. */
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

/** The maker names its size field after the thing, a cookie cutter's just "cutter". */
const sizeField = (kind: string): string => `${kind.replace('cookie_', '')}_size`;

const within = (mm: number, [least, most]: readonly [number, number]): number =>
  Math.min(most, Math.max(least, Math.round(mm) || 0));

/** The 3D print that a design makes at the size it was just cut: a 160 mm cake topper is a sign, no cookie cutter. */
export function to3d({ id, name, cat }: Pick<CutTemplate, 'id' | 'name' | 'cat'>, size: number): Print3d {
  const about = `${id} ${name}`.toLowerCase();
  const small = size <= 100 && (cat === 'jewelry' || /keychain|\btag\b/.test(about));
  const it: Kind = /cookie[ -]cutter/.test(about)
    ? KINDS.cutter
    : about.includes('coaster')
      ? KINDS.coaster
      : about.includes('magnet')
        ? KINDS.magnet
        : small
          ? KINDS.keychain
          : KINDS.sign;
  const mm = within(size, it.range);
  return {
    word: it.word,
    mm,
    params: { kind: it.kind, ...it.more, [sizeField(it.kind)]: mm },
    stencil: within(size, [30, 400]),
  };
}
