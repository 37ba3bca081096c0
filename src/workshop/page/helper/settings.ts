import exact from '../../../engine/blender/exact/cad_kinds.json';
import { FONTS } from '../../../base/core/fonts.js';
import type { Setting } from '../../../helper/core/settings.js';
import type { PartParam } from '../../../parts/core/catalogue.js';
import type { ScenePart } from '../../../editor/core/contract.js';
import { LETTERS } from '../library/params.js';
import { partOf } from '../library/stock.js';

/** What the helper can set on a part. Of one that was shaped by hand nothing: that would be lost. */
export function settingsOf(record: ScenePart): Setting[] {
  const { design, letters, exact: made, byHand } = record;
  if (byHand) return [];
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
