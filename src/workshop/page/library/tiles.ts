import type { VNode } from 'preact';
import { el } from '../../../base/page/draw.js';
import { wordsOf } from '../../../parts/core/search.js';
import type { Ware } from '../../../parts/core/shelves.js';
import { PLACES } from '../../core/places.js';
import { redraw } from '../state.js';
import { browsing, searching, shown } from './browse.js';
import { pickWare } from './place.js';
import { stock } from './stock.js';

/**
 * Tiles that were drawn before. Preact skips an element that is the same object as last time, so hundreds of tiles take
 * no time.
 */
const drawn = new Map<string, { look: string; tile: VNode }>();
const withoutPicture = new Set<string>();

export function tileGrid(): VNode {
  const wares = shown();
  const stop = wares.some(({ id }) => id === browsing.tile) ? browsing.tile : wares[0]?.id;
  return el(
    `div#${PLACES.designs}.lib-grid`,
    {
      key: 'grid',
      ref: restoreScroll,
      onscroll: (event: Event) => (browsing.scroll = (event.target as HTMLElement).scrollTop),
      onkeydown: moveByArrows,
      onmouseover: describeTile,
      onfocusin: describeTile,
    },
    wares.map((ware) => tile(ware, ware.id === stop)),
  );
}

const restoreScroll = (grid: HTMLElement | null) => {
  if (grid) grid.scrollTop = browsing.scroll;
};

function tile(ware: Ware, stop: boolean): VNode {
  const { id, name, shelf, thumb, color } = ware;
  const picture = thumb && !withoutPicture.has(id);
  const look = `${stop} ${picture} ${searching() && browsing.query}`;
  const before = drawn.get(id);
  if (before?.look === look) return before.tile;
  const newTile = el(
    'button.picture-card',
    { key: id, type: 'button', 'data-id': id, tabindex: stop ? 0 : -1, onclick: () => void pickWare(ware) },
    el(
      'span.picture',
      picture
        ? el('img', {
            src: `assets/parts/${id}.jpg`,
            alt: '',
            loading: 'lazy',
            decoding: 'async',
            onerror: () => {
              withoutPicture.add(id);
              redraw();
            },
          })
        : el('i.lib-blank', { style: `--color: ${color}` }, name[0]),
    ),
    el(
      'span.words',
      el('b', searching() ? withMatches(name) : name),
      searching() && el('small.clip', stock()?.find((other) => other.id === shelf)?.label),
    ),
  );
  drawn.set(id, { look, tile: newTile });
  return newTile;
}

/** The name, with the words underlined that match the search. */
function withMatches(name: string) {
  const words = wordsOf(browsing.query);
  return name
    .split(/(\s+)/)
    .map((piece) =>
      words.some((word) => wordsOf(piece).some((own) => own.startsWith(word))) ? el('mark', piece) : piece,
    );
}

const idAt = (event: Event) => (event.target as HTMLElement).closest<HTMLElement>('[data-id]')?.dataset.id;

function describeTile(event: Event): void {
  const id = idAt(event);
  if (!id || id === browsing.tile) return;
  browsing.tile = id;
  redraw();
}

const cards = () => [...document.querySelectorAll<HTMLElement>('#wlGrid > button')];

export function focusTile(to: number): void {
  const card = cards()[to];
  card?.focus({ preventScroll: true });
  card?.scrollIntoView({ block: 'nearest' });
}

/** The arrow keys move between the tiles, also up and down. Up from the first row leads to the search field. */
function moveByArrows(event: KeyboardEvent): void {
  const allCards = cards();
  const now = allCards.findIndex((card) => card === event.target);
  if (now < 0) return;
  const columns = getComputedStyle(allCards[0].parentElement!).gridTemplateColumns.split(' ').length;
  const to = {
    ArrowRight: now + 1,
    ArrowLeft: now - 1,
    ArrowDown: Math.min(now + columns, allCards.length - 1),
    ArrowUp: now - columns,
    Home: 0,
    End: allCards.length - 1,
  }[event.key];
  if (to === undefined) return;
  event.preventDefault();
  if (event.key === 'ArrowUp' && to < 0) document.getElementById(PLACES.search)?.focus();
  else focusTile(Math.max(0, to));
}
