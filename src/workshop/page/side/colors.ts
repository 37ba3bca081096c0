import { el, type Drawn } from '../../../base/page/draw.js';
import { colorNames } from '../../../editor/core/filaments.js';

/** Common filament colors. The Library's designs use the first twelve. */
const FILAMENTS: readonly { name: string; color: string }[] = [
  { name: 'Cream', color: '#f3e8d3' },
  { name: 'Red', color: '#d8392b' },
  { name: 'Night blue', color: '#27336b' },
  { name: 'Mustard', color: '#e2a233' },
  { name: 'Teal', color: '#1f7f80' },
  { name: 'Moss', color: '#8aa653' },
  { name: 'Blush', color: '#eda08f' },
  { name: 'Brown', color: '#6b4229' },
  { name: 'Gray', color: '#8b93a3' },
  { name: 'Lilac', color: '#a98fd0' },
  { name: 'Green', color: '#2f7d4f' },
  { name: 'Wood', color: '#b8793f' },
  { name: 'Orange', color: '#e8792b' },
  { name: 'White', color: '#ffffff' },
  { name: 'Black', color: '#2b2b33' },
];

const rgb = (color: string) => [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16));

/** The name of a filament in nearly this color, or else a plain color name such as "Red". */
function nameOf(color: string): string {
  const difference = (other: string) => Math.hypot(...rgb(other).map((c, i) => c - rgb(color)[i]));
  const nearest = FILAMENTS.reduce((best, filament) =>
    difference(filament.color) < difference(best.color) ? filament : best,
  );
  return difference(nearest.color) < 48 ? nearest.name : colorNames([color])[0];
}

/** Equal names are numbered: "Red", "Red 2". */
export function namesOf(colors: readonly string[]): string[] {
  const names = colors.map(nameOf);
  return names.map((name, i) => {
    const before = names.slice(0, i).filter((other) => other === name).length;
    return before ? `${name} ${before + 1}` : name;
  });
}

/** A row of filaments, and + for any other color. */
export function colorRow(
  label: string,
  now: string | undefined,
  pick: (color: string) => void,
  most = 8,
  from: readonly string[] = FILAMENTS.map(({ color }) => color),
): Drawn {
  const shown = from.slice(0, most);
  const other = now && !shown.includes(now) ? now : undefined;
  return el(
    'div.colors',
    { role: 'group', 'aria-label': label },
    other && swatch(other, nameOf(other), true, pick),
    shown.slice(0, other ? most - 1 : most).map((color) => swatch(color, nameOf(color), color === now, pick)),
    el(
      'label.swatch.more',
      { title: 'Any other color' },
      '+',
      el('input', {
        type: 'color',
        value: now ?? '#d8392b',
        'aria-label': 'Any other color',
        onchange: (event) => pick((event.target as HTMLInputElement).value),
      }),
    ),
  );
}

function swatch(color: string, name: string, on: boolean, pick: (color: string) => void): Drawn {
  return el('button.swatch', {
    key: color,
    type: 'button',
    title: name,
    'aria-label': name,
    'aria-pressed': String(on),
    style: `background: ${color}`,
    onclick: () => pick(color),
  });
}
