import { el, type Drawn } from '../../../base/page/draw.js';
import type { Panel } from '../panel.js';
import { closePanel, openPanel, workshop } from '../state.js';
import { icon } from './icons.js';

const GROUPS = ['in', 'change', 'out'] as const;

/** The Workshop's tools, on the left. The arrow keys move along them. */
export function rail(): Drawn {
  const busy = Boolean(workshop.editing?.locked || workshop.waiting);
  return el(
    'nav.rail',
    { key: 'rail', 'aria-label': 'Tools', onkeydown: moveByArrows },
    GROUPS.map((group) => {
      const panels = workshop.panels.filter((panel) => panel.group === group);
      return (
        panels.length > 0 &&
        el(
          'div',
          { key: group, role: 'group' },
          panels.map((panel, i) => railButton(panel, busy, group === 'in' && i === 0)),
        )
      );
    }),
  );
}

function railButton(panel: Panel, busy: boolean, first: boolean): Drawn {
  const { id, label, title, icon: name, menu } = panel;
  const open = workshop.panel === panel;
  return el(
    'div.rail-place',
    { key: id },
    el(
      `button#${id}`,
      {
        type: 'button',
        title: title ?? label,
        disabled: busy,
        'aria-expanded': String(open),
        tabindex: first ? 0 : -1,
        onclick: () => openPanel(id),
      },
      icon(name),
      el('span', label),
    ),
    open &&
      menu &&
      el(
        'div.rail-menu',
        {
          role: 'menu',
          ref: (list) => list?.contains(document.activeElement) || list?.querySelector('button')?.focus(),
          onkeydown: (event) => {
            if (event.key === 'Escape') {
              event.preventDefault();
              event.stopPropagation();
              closePanel();
              document.getElementById(id)?.focus();
            } else if (!(event.target instanceof HTMLInputElement)) moveByArrows(event);
          },
        },
        menu(),
      ),
  );
}

export function moveByArrows(event: KeyboardEvent): void {
  const by = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[event.key];
  if (!by) return;
  const row = event.currentTarget as HTMLElement;
  const buttons = [...row.querySelectorAll<HTMLElement>('button:not(:disabled)')].filter((button) =>
    button.checkVisibility(),
  );
  const at = buttons.indexOf(event.target as HTMLElement);
  if (at < 0) return;
  event.preventDefault();
  event.stopPropagation();
  buttons[(at + by + buttons.length) % buttons.length].focus();
}
