import { el, type Drawn } from '../../base/page/draw.js';
import type { PaletteColor } from '../core/offer.js';

/** A button with a color and its name. `on` means that the color is selected. */
export function swatchOf({ hex, name }: PaletteColor, on: boolean, onclick: () => void): Drawn {
  return el(
    'button.swatch',
    { key: hex, type: 'button', 'aria-pressed': String(on), title: name || hex, onclick },
    el('i', { style: { background: hex } }),
    name || hex,
  );
}
