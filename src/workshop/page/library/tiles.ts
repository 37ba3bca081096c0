import type { VNode } from 'preact';
import { el } from '../../../base/page/draw.js';
import { wordsOf } from '../../../parts/core/search.js';
import type { Ware } from '../../../parts/core/shelves.js';
import { PLACES } from '../../core/places.js';
import { redraw } from '../state.js';
import { at, searching, shown } from './browse.js';
import { take } from './place.js';
import { stock } from './stock.js';

/** What came out of `el` before is the same object again: hundreds of tiles then cost nothing. */
const drawn = new Map<string, { look: string; tile: VNode }>();
const unseen = new Set<string>();

export function tiles(): VNode {
  const wares = shown();
  const stop = wares.some(({ id }) => id === at.tile) ? at.tile : wares[0]?.id;
  return el(
    `div#${PLACES.designs}.lib-grid`,
    {
      key: 'grid',
      ref: kept,
      onscroll: (event: Event) => (at.scroll = (event.target as HTMLElement).scrollTop),
      onkeydown: walk,
      onmouseover: tell,
      onfocusin: tell,
    },
    wares.map((ware) => tile(ware, ware.id === stop)),
  );
}

/** Back where the owner was. */
const kept = (grid: HTMLElement | null) => {
  if (grid) grid.scrollTop = at.scroll;
};

function tile(ware: Ware, stop: boolean): VNode {
  const { id, name, shelf, thumb, color } = ware;
  const picture = thumb && !unseen.has(id);
  const look = `${stop} ${picture} ${searching() && at.query}`;
  const before = drawn.get(id);
  if (before?.look === look) return before.tile;
  const made = el(
    'button.picture-card',
    { key: id, type: 'button', 'data-id': id, tabindex: stop ? 0 : -1, onclick: () => void take(ware) },
    el(
      'span.picture',
      picture
        ? el('img', {
            src: `assets/parts/${id}.jpg`,
            alt: '',
            loading: 'lazy',
            decoding: 'async',
            onerror: () => {
              unseen.add(id);
              redraw();
            },
          })
        : el('i.lib-blank', { style: `--color: ${color}` }, name[0]),
    ),
    el(
      'span.words',
      el('b', searching() ? marked(name) : name),
      searching() && el('small.clip', stock()?.find((one) => one.id === shelf)?.label),
    ),
  );
  drawn.set(id, { look, tile: made });
  return made;
}

/** The name with what was typed in it underlined. */
function marked(name: string) {
  const words = wordsOf(at.query);
  return name
    .split(/(\s+)/)
    .map((piece) =>
      words.some((word) => wordsOf(piece).some((own) => own.startsWith(word))) ? el('mark', piece) : piece,
    );
}

const idAt = (event: Event) => (event.target as HTMLElement).closest<HTMLElement>('[data-id]')?.dataset.id;

function tell(event: Event): void {
  const id = idAt(event);
  if (!id || id === at.tile) return;
  at.tile = id;
  redraw();
}

const cards = () => [...document.querySelectorAll<HTMLElement>('#wlGrid > button')];

export function focusTile(to: number): void {
  const card = cards()[to];
  card?.focus({ preventScroll: true });
  card?.scrollIntoView({ block: 'nearest' });
}

/** The arrows go from tile to tile, by rows too; up from the first row is the search. */
function walk(event: KeyboardEvent): void {
  const all = cards();
  const now = all.findIndex((card) => card === event.target);
  if (now < 0) return;
  const columns = getComputedStyle(all[0].parentElement!).gridTemplateColumns.split(' ').length;
  const to = {
    ArrowRight: now + 1,
    ArrowLeft: now - 1,
    ArrowDown: Math.min(now + columns, all.length - 1),
    ArrowUp: now - columns,
    Home: 0,
    End: all.length - 1,
  }[event.key];
  if (to === undefined) return;
  event.preventDefault();
  if (event.key === 'ArrowUp' && to < 0) document.getElementById(PLACES.search)?.focus();
  else focusTile(Math.max(0, to));
}
