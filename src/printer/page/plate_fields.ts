import { el, type Drawn } from '../../base/page/draw.js';
import { numberOf } from '../../base/page/kit/form.js';
import type { Size } from '../../models/core/model.js';

/** Fields for the size of a printer that isn't in the list. */
export const plateFields = (plate: Size, take: (plate: Size) => void): Drawn =>
  el(
    'div.fields.three',
    { key: 'plate' },
    ['Width', 'Depth', 'Height'].map((label, side) =>
      numberOf({
        label,
        value: plate[side]!,
        min: 50,
        max: 1000,
        unit: 'mm',
        onvalue: (mm) => mm && take(plate.map((old, i) => (i === side ? mm : old)) as Size),
      }),
    ),
  );
