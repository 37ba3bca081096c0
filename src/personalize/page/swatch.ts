import { el, type Drawn } from '../../base/page/draw.js';
import type { PaletteColor } from '../core/offer.js';

/** A color with its name; marked while it is taken. */
export function swatchOf({ hex, name }: PaletteColor, on: boolean, onclick: () => void): Drawn {
  return el(
    'button.swatch',
    { key: hex, type: 'button', 'aria-pressed': String(on), title: name || hex, onclick },
    el('i', { style: { background: hex } }),
    name || hex,
  );
}
