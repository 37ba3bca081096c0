import type { VNode } from 'preact';
import { el } from '../../../base/page/draw.js';
import { icon, type IconName } from './icons.js';

/** A tool above the view. A narrow window only has room for the icon, so the title has the name too. */
export function toolButton(parts: {
  id: string;
  icon: IconName;
  label: string;
  key?: string;
  title?: string;
  on?: boolean;
  onclick: () => unknown;
}): VNode {
  const { id, icon: name, label, key, title, on, onclick } = parts;
  return el(
    'button.tool',
    {
      key: id,
      type: 'button',
      'data-tool': id,
      title: title ?? (key ? `${label} (${key})` : label),
      'aria-pressed': on === undefined ? undefined : String(on),
      onclick,
    },
    icon(name),
    el('span', label),
    key && el('kbd', key),
  );
}

export function slider(parts: {
  label: string;
  min: number;
  max: number;
  step?: number;
  value: number;
  unit?: string;
  /** Called while the slider moves. */
  oninput: (value: number) => void;
  onchange?: (value: number) => void;
}): VNode {
  const { label, min, max, step = 1, value, unit = 'mm', oninput, onchange } = parts;
  const read = (event: Event) => Number((event.target as HTMLInputElement).value);
  const part = `${(100 * (value - min)) / (max - min)}%`;
  return el(
    'label.slider',
    el('span', label),
    el('input', {
      type: 'range',
      min,
      max,
      step,
      value,
      style: `--part: ${part}`,
      oninput: (event) => oninput(read(event)),
      onchange: (event) => onchange?.(read(event)),
    }),
    el('output.num', `${+value.toFixed(2)}${unit === '°' || unit === '%' ? unit : unit && ` ${unit}`}`),
  );
}
