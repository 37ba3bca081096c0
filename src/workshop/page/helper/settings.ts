import exact from '../../../engine/blender/exact/cad_kinds.json';
import { FONTS } from '../../../base/core/fonts.js';
import type { Setting } from '../../../helper/core/settings.js';
import type { PartParam } from '../../../parts/core/catalogue.js';
import type { Part } from '../../core/parts.js';
import { hasHandWork, LETTERS } from '../library/params.js';
import { partOf } from '../library/stock.js';

/**
 * The settings of a part that the helper can change. A part that was changed by hand has none, because a new setting
 * would undo that work.
 */
export const settingsOf = (part: Part): Setting[] => (hasHandWork(part) ? [] : allSettings(part));

/** Names of the settings that only the owner can change, because the part was changed by hand. */
export const ownerOnlySettings = (part: Part): string[] =>
  hasHandWork(part) ? allSettings(part).map(({ label }) => label) : [];

function allSettings({ record }: Part): Setting[] {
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
