import { el, type Drawn } from '../../base/page/draw.js';
import { numberIn } from '../../base/page/kit/form.js';
import { MM_PER_INCH } from '../core/cut2d/format.js';
import type { CutTemplate } from '../core/catalog.js';

/** At most two decimals: 100 mm is "3.94", 254 mm is "10". */
const inch = (mm: number): string => String(Number((mm / MM_PER_INCH).toFixed(2)));

/**
 * Returns the field for the length of the longest side. `change` is called with the typed size, or with null if that
 * is invalid. `size` is the last valid one, which returns to the field when the owner leaves it.
 */
export function sizeField(
  { min, max }: CutTemplate,
  size: number,
  isGood: boolean,
  change: (mm: number | null) => void,
): Drawn {
  const label = 'Size (longest side)';
  return el(
    'div.field.whole',
    el('label', { for: 'cutlSize' }, label),
    el(
      'div.row',
      { onfocusout: () => isGood || change(size) },
      numberIn({
        id: 'cutlSize',
        label,
        value: size,
        unit: 'mm',
        usual: size,
        error: isGood ? '' : 'wrong',
        onvalue: (mm) => change(mm !== null && mm >= min && mm <= max ? mm : null),
      }),
      el('span.hint.num', isGood && `= ${inch(size)} in`),
    ),
    el(
      'p.message.bad#cutlSizeMsg',
      { role: 'status' },
      !isGood &&
        `Pick ${min} to ${max} mm (${inch(min)} to ${inch(max)} in). Your files stay at ${size} mm until then.`,
    ),
    el(
      'small',
      `From ${min} mm (${inch(min)} in) to ${max} mm (${inch(max)} in). A 12 × 12 in Cricut mat fits up to 290 mm.`,
    ),
  );
}
