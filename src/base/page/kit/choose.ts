import type { VNode } from 'preact';
import { el, type Drawn } from '../draw.js';

/*
 * Controls for choosing one of several: tabs, a side list, or a row of segments. The Tab key moves the focus to the
 * chosen entry. The arrow keys, Home and End move to another entry and choose it at once.
 */

interface Tab<T extends string> {
  id: T;
  label: string;
  count?: number;
  /** Highlights a count that needs attention, in amber or red. */
  look?: 'warn' | 'bad';
}

/**
 * Pass `selected: false` while something other than the chosen tab's content is shown. The tab keeps its look, but
 * screen readers don't announce it as selected. With an `id`, `panels` can draw the content of the tabs.
 */
export function tabs<T extends string>(
  label: string,
  items: readonly Tab<T>[],
  chosen: T,
  choose: (id: T) => void,
  { id: groupId, selected = true }: { id?: string; selected?: boolean } = {},
): VNode {
  return el(
    'div.tabs',
    { id: groupId, role: 'tablist', 'aria-label': label, onkeydown: moveAlong },
    items.map(({ id, label: words, count, look }) =>
      el(
        'button',
        {
          key: id,
          ...tabOf(id, id === chosen, groupId, selected),
          class: id === chosen ? 'chosen' : '',
          onclick: () => choose(id),
        },
        words,
        count != null && el('span.num', { class: look ? `badge ${look}` : 'hint' }, count),
      ),
    ),
  );
}

interface SideItem<T extends string> extends Tab<T> {
  /** A gray line under the name. */
  about?: Drawn;
  /** Shown before the name, except in a narrow window. */
  picture?: Drawn;
}

/** The list at the left of a screen. `panels` with the same `id` draws the content of its entries. */
export function sideList<T extends string>(
  label: string,
  items: readonly SideItem<T>[],
  chosen: T | null,
  choose: (id: T) => void,
  { id: groupId }: { id?: string } = {},
): VNode {
  const first = items.some(({ id }) => id === chosen) ? chosen : items[0]?.id;
  return el(
    'div.side-list',
    {
      id: groupId,
      role: 'tablist',
      'aria-orientation': 'vertical',
      'aria-label': label,
      onkeydown: moveAlong,
    },
    items.map(({ id, label: words, about, count, look, picture }) =>
      el(
        'button',
        {
          key: id,
          ...tabOf(id, id === chosen, groupId),
          tabindex: id === first ? 0 : -1,
          onclick: () => choose(id),
          ref: id === chosen ? scrollIntoSight : undefined,
        },
        picture,
        el('span.grow', words, about != null && el('small', about)),
        count != null && el('span.num', { class: look ? `badge ${look}` : 'hint' }, count),
      ),
    ),
  );
}

/** Scrolls the chosen entry into view when the list appears. */
const scrollIntoSight = (button: HTMLElement | null) =>
  button?.scrollIntoView({ block: 'nearest', inline: 'nearest' });

function tabOf(id: string, chosen: boolean, groupId?: string, selected = true): Record<string, unknown> {
  return {
    type: 'button',
    role: 'tab',
    id: groupId && `${groupId}-${id}`,
    'data-tab': id,
    'aria-selected': String(selected && chosen),
    tabindex: chosen ? 0 : -1,
  };
}

const panelsOf = new Map<string, Map<string, Drawn>>();

/**
 * The content of the tabs or of the side list with this id. Only the chosen panel is drawn. The others stay in the
 * page, hidden, with their typed text and scroll position. A part that scrolls needs the class `shelf`.
 *
 *     panels('shopTabs', tab, { overview: () => ..., orders: () => ... })
 */
export function panels<T extends string>(groupId: string, chosen: T, content: Record<T, () => Drawn>): VNode {
  const drawn = panelsOf.get(groupId) ?? new Map<string, Drawn>();
  panelsOf.set(groupId, drawn);
  drawn.set(chosen, content[chosen]());
  return el(
    'div.tab-panels',
    { key: `${groupId}-panels` },
    (Object.keys(content) as T[]).map((id) =>
      el(
        'div.tab-panel',
        {
          key: id,
          role: 'tabpanel',
          'aria-labelledby': `${groupId}-${id}`,
          hidden: id !== chosen,
        },
        drawn.get(id),
      ),
    ),
  );
}

/** A row of up to five short options, one of which is chosen. */
export function segments<T extends string>(
  label: string,
  options: readonly { id: T; label: Drawn; title?: string }[],
  now: T,
  choose: (id: T) => void,
  { id: groupId, look }: { id?: string; look?: string } = {},
): VNode {
  const entered = options.some(({ id }) => id === now) ? now : options[0]?.id;
  return el(
    'div.segments',
    { id: groupId, class: look, role: 'radiogroup', 'aria-label': label, onkeydown: moveAlong },
    options.map(({ id, label: words, title }) =>
      el(
        'button',
        {
          key: id,
          type: 'button',
          role: 'radio',
          title,
          'aria-checked': String(id === now),
          tabindex: id === entered ? 0 : -1,
          onclick: () => choose(id),
        },
        words,
      ),
    ),
  );
}

/** Handles keys in a row of tabs or radio buttons: an arrow key moves to the next one and clicks it. */
export function moveAlong(event: KeyboardEvent): void {
  const row = event.currentTarget as HTMLElement;
  const buttons = [...row.querySelectorAll<HTMLButtonElement>('[role="tab"], [role="radio"]')].filter(
    (button) => !button.disabled,
  );
  const at = buttons.indexOf(event.target as HTMLButtonElement);
  const last = buttons.length - 1;
  const next = at === last ? 0 : at + 1;
  const previous = at === 0 ? last : at - 1;
  const upright = row.role === 'radiogroup' || row.getAttribute('aria-orientation') === 'vertical';
  const to = {
    ArrowRight: next,
    ArrowLeft: previous,
    Home: 0,
    End: last,
    ...(upright && { ArrowDown: next, ArrowUp: previous }),
  }[event.key];
  if (at < 0 || to === undefined) return;
  event.preventDefault();
  event.stopPropagation();
  buttons[to]!.focus();
  buttons[to]!.click();
}
