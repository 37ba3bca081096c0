import type { VNode } from 'preact';
import { el, type Drawn } from '../draw.js';

/*
 * One of several: tabs, a side list, a row of segments. Tab enters them at the chosen one; the arrow keys, Home and End
 * move along and choose at once.
 */

interface Tab<T extends string> {
  id: T;
  label: string;
  count?: number;
  /** A count that wants to be seen: amber, or red. */
  look?: 'warn' | 'bad';
}

/**
 * `selected: false` while something else than the chosen tab's content is shown: it keeps its look, but isn't told as
 * selected. With an `id`, `panels` draws what belongs to the tabs.
 */
export function tabs<T extends string>(
  label: string,
  all: readonly Tab<T>[],
  chosen: T,
  choose: (id: T) => void,
  { id: own, selected = true }: { id?: string; selected?: boolean } = {},
): VNode {
  return el(
    'div.tabs',
    { id: own, role: 'tablist', 'aria-label': label, onkeydown: moveAlong },
    all.map(({ id, label: words, count, look }) =>
      el(
        'button',
        {
          key: id,
          ...tabOf(id, id === chosen, own, selected),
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
  /** A soft line under the name. */
  about?: Drawn;
  /** Stands before the name; a narrow window leaves it out. */
  picture?: Drawn;
}

/** The list at the left of a screen. `panels` with the same `id` draws what belongs to its entries. */
export function sideList<T extends string>(
  label: string,
  all: readonly SideItem<T>[],
  chosen: T | null,
  choose: (id: T) => void,
  { id: own }: { id?: string } = {},
): VNode {
  const first = all.some(({ id }) => id === chosen) ? chosen : all[0]?.id;
  return el(
    'div.side-list',
    { id: own, role: 'tablist', 'aria-orientation': 'vertical', 'aria-label': label, onkeydown: moveAlong },
    all.map(({ id, label: words, about, count, look, picture }) =>
      el(
        'button',
        {
          key: id,
          ...tabOf(id, id === chosen, own),
          tabindex: id === first ? 0 : -1,
          onclick: () => choose(id),
          ref: id === chosen ? seen : undefined,
        },
        picture,
        el('span.grow', words, about != null && el('small', about)),
        count != null && el('span.num', { class: look ? `badge ${look}` : 'hint' }, count),
      ),
    ),
  );
}

/** The chosen one is in sight when the list comes. */
const seen = (button: HTMLElement | null) => button?.scrollIntoView({ block: 'nearest', inline: 'nearest' });

function tabOf(id: string, chosen: boolean, own?: string, selected = true): Record<string, unknown> {
  return {
    type: 'button',
    role: 'tab',
    id: own && `${own}-${id}`,
    'data-tab': id,
    'aria-selected': String(selected && chosen),
    tabindex: chosen ? 0 : -1,
  };
}

const panelsOf = new Map<string, Map<string, Drawn>>();

/**
 * What belongs to the tabs or the side list with this id: only the chosen one is drawn, the others wait hidden with
 * what was typed in them and where they were scrolled to. A part that scrolls is a `.shelf`.
 *
 *     panels('shopTabs', tab, { overview: () => ..., orders: () => ... })
 */
export function panels<T extends string>(own: string, chosen: T, content: Record<T, () => Drawn>): VNode {
  const drawn = panelsOf.get(own) ?? new Map<string, Drawn>();
  panelsOf.set(own, drawn);
  drawn.set(chosen, content[chosen]());
  return el(
    'div.tab-panels',
    { key: `${own}-panels` },
    (Object.keys(content) as T[]).map((id) =>
      el(
        'div.tab-panel',
        {
          key: id,
          role: 'tabpanel',
          'aria-labelledby': `${own}-${id}`,
          hidden: id !== chosen,
        },
        drawn.get(id),
      ),
    ),
  );
}

/** A row of up to five short choices, of which one is taken. */
export function segments<T extends string>(
  label: string,
  all: readonly { id: T; label: Drawn; title?: string }[],
  now: T,
  choose: (id: T) => void,
  { id: own, look }: { id?: string; look?: string } = {},
): VNode {
  const entered = all.some(({ id }) => id === now) ? now : all[0]?.id;
  return el(
    'div.segments',
    { id: own, class: look, role: 'radiogroup', 'aria-label': label, onkeydown: moveAlong },
    all.map(({ id, label: words, title }) =>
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

/** For the row around tabs or radio buttons: the arrows press the one they come to. */
export function moveAlong(event: KeyboardEvent): void {
  const row = event.currentTarget as HTMLElement;
  const all = [...row.querySelectorAll<HTMLButtonElement>('[role="tab"], [role="radio"]')].filter(
    (one) => !one.disabled,
  );
  const at = all.indexOf(event.target as HTMLButtonElement);
  const last = all.length - 1;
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
  all[to]!.focus();
  all[to]!.click();
}
