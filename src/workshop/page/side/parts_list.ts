import { el, type Drawn } from '../../../base/page/draw.js';
import { PLACES } from '../../core/places.js';
import { redraw, workshop } from '../state.js';
import { stage } from '../view/view.js';

let renaming: string | null = null;

/**
 * The list of parts with their colors. The up and down arrows select the next part; with Shift, in addition to the
 * others.
 */
export function partsList(): Drawn {
  const { editing } = workshop;
  if (!editing) return null;
  const { parts, chosen } = editing;
  const pick = (id: string, more: boolean) => {
    const rest = chosen.filter((other) => other !== id);
    editing.choose(!more ? [id] : rest.length < chosen.length ? rest : [...chosen, id]);
  };
  const move = (event: KeyboardEvent) => {
    const by = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const list = event.currentTarget as HTMLElement;
    const rows = [...list.querySelectorAll<HTMLElement>('button')];
    const at = rows.indexOf(event.target as HTMLElement);
    if (event.key === 'F2' && at >= 0) {
      renaming = parts[at].id;
      redraw();
    }
    if (!by || at < 0 || !rows[at + by]) return;
    event.preventDefault();
    rows[at + by].focus();
    pick(parts[at + by].id, event.shiftKey);
  };
  const entry = chosen.find((id) => parts.some((part) => part.id === id)) ?? parts[0]?.id;
  return el(
    'section.parts',
    { key: 'parts' },
    el('h3', 'Parts ', el('span.hint.num', parts.length)),
    !parts.length && el('p.hint', 'Nothing here yet. Add a shape, or pick something from the Library.'),
    el(
      `ul#${PLACES.parts}`,
      { onkeydown: move },
      parts.map(({ id, record }) => {
        const on = chosen.includes(id);
        if (renaming === id) return el('li', { key: `${id} name` }, nameField(id, record.name));
        return el(
          'li',
          { key: id },
          el(
            'button',
            {
              type: 'button',
              'aria-pressed': String(on),
              tabindex: id === entry ? 0 : -1,
              title: 'Double-click or F2 to rename',
              onclick: (event: MouseEvent) => pick(id, event.shiftKey || event.ctrlKey || event.metaKey),
              ondblclick: () => {
                renaming = id;
                redraw();
              },
              onpointerenter: () => stage().hover(on ? null : id),
              onpointerleave: () => stage().hover(null),
              ref: (row) => {
                if (row && on && chosen.length === 1 && scrolledTo !== id) {
                  scrolledTo = id;
                  row.scrollIntoView({ block: 'nearest' });
                }
              },
            },
            el('i.swatch', { style: `background: ${swatchOf(record.colors)}` }),
            el('span.clip', record.name),
            record.kind === 'hole' && el('span.tag', 'Hole'),
          ),
        );
      }),
    ),
  );
}

/** The part that the list has last scrolled to. It scrolls only when a part is selected, not at every redraw. */
let scrolledTo = '';

function nameField(id: string, name: string): Drawn {
  const finish = (event: Event) => {
    if (renaming !== id) return;
    renaming = null;
    const newName = (event.target as HTMLInputElement).value.trim().slice(0, 60);
    if (newName && newName !== name) workshop.editing!.rename(id, newName);
    redraw();
  };
  return el('input.input', {
    defaultValue: name,
    'aria-label': 'Name of the part',
    maxlength: 60,
    onblur: finish,
    onkeydown: (event) => {
      if (event.key === 'Enter') finish(event);
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      renaming = null;
      redraw();
    },
    ref: (field: HTMLInputElement | null) => {
      if (field && document.activeElement !== field) field.select();
    },
  });
}

/** Up to three colors side by side. */
export function swatchOf(colors: readonly string[]): string {
  const few = [...new Set(colors)].slice(0, 3);
  if (few.length < 2) return few[0] ?? 'none';
  const stops = few.map((color, i) => `${color} ${(100 * i) / few.length}% ${(100 * (i + 1)) / few.length}%`);
  return `linear-gradient(135deg, ${stops.join(', ')})`;
}
