import { el, type Drawn } from '../../base/page/draw.js';
import { MM_PER_INCH } from '../core/cut2d/format.js';
import type { CutTemplate } from '../core/catalog.js';

/** Two decimals at most: 100 mm are 3.94, 254 mm are 10. */
const inch = (mm: number): string => String(Number((mm / MM_PER_INCH).toFixed(2)));

/**
 * The length of the longest side. `change` gets it while it is good, and nothing while it isn't; the last good one
 * holds until then, and comes back into a box that is left.
 */
export function sizeField(
  { min, max }: CutTemplate,
  typed: string,
  size: number,
  change: (typed: string) => void,
): Drawn {
  const good = isSize(typed, { min, max });
  const mm = typed === '' ? NaN : Number(typed);
  return el(
    'div.field.whole',
    el('label', { for: 'cutlSize' }, 'Size (longest side)'),
    el(
      'div.row',
      el('input.input#cutlSize', {
        type: 'number',
        min,
        max,
        step: 1,
        value: typed,
        'aria-invalid': good ? undefined : 'true',
        oninput: ({ target }: Event) => change((target as HTMLInputElement).value),
        onblur: () => good || change(String(size)),
      }),
      'mm',
      el('span.hint.num', Number.isFinite(mm) && `= ${inch(mm)} in`),
    ),
    el(
      'p.message.bad#cutlSizeMsg',
      { role: 'status' },
      !good &&
        `Pick ${min} to ${max} mm (${inch(min)} to ${inch(max)} in). Your files stay at ${size} mm until then.`,
    ),
    el(
      'small',
      `From ${min} mm (${inch(min)} in) to ${max} mm (${inch(max)} in). A 12 × 12 in Cricut mat fits up to 290 mm.`,
    ),
  );
}

export function isSize(typed: string, { min, max }: Pick<CutTemplate, 'min' | 'max'>): boolean {
  const mm = Number(typed);
  return typed !== '' && mm >= min && mm <= max;
}
