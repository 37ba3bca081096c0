import exact from '../../../engine/blender/exact/cad_kinds.json';
import { FONTS } from '../../../base/core/fonts.js';
import type { Setting } from '../../../helper/core/settings.js';
import type { PartParam } from '../../../parts/core/catalogue.js';
import type { Part } from '../../core/parts.js';
import { keepsHandWork, LETTERS } from '../library/params.js';
import { partOf } from '../library/stock.js';

/** What the helper can set on a part. Of one that was shaped by hand nothing: that would be lost. */
export const settingsOf = (part: Part): Setting[] => (keepsHandWork(part) ? [] : allOf(part));

/** What only the owner can set on it, by name. */
export const closedOf = (part: Part): string[] =>
  keepsHandWork(part) ? allOf(part).map(({ label }) => label) : [];

function allOf({ record }: Part): Setting[] {
  const { design, letters, exact: made } = record;
  const params = design
    ? partOf(design.part)?.params
    : letters
      ? LETTERS
      : (exact.kinds.find(({ id }) => id === made?.kind)?.values as PartParam[] | undefined);
  const now: Record<string, string | number | boolean> = design?.params ?? made?.values ?? { ...letters };
  return (params ?? [])
    .filter(({ type }) => type !== 'photo')
    .map((param) => ({
      key: param.key,
      label: param.label,
      now: now[param.key] ?? param.default,
      ...(param.type === 'number' && { min: param.min, max: param.max, unit: param.unit }),
      ...(param.type === 'text' && { max: param.max }),
      ...(param.type === 'select' && { options: param.options.map(([id]) => id) }),
      ...(param.type === 'font' && { options: FONTS.map(({ id }) => id) }),
    }));
}
