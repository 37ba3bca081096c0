import { search } from '../../../parts/core/search.js';
import type { Shelf, Ware } from '../../../parts/core/shelves.js';
import { FIRST_SHELF, PLACES } from '../../core/places.js';
import { redraw } from '../state.js';
import { recent, stock } from './stock.js';

/** Where the owner is in the Library. It opens there again next time. */
export const browsing = {
  shelf: FIRST_SHELF,
  sub: '',
  query: '',
  /** While searching, only hits on this shelf are shown. */
  within: '',
  figureParts: false,
  scroll: 0,
  /** Id of the tile that Tab leads to. The line at the bottom describes it. */
  tile: '',
};

export function go(to: Partial<typeof browsing>): void {
  Object.assign(browsing, { scroll: 0, tile: '' }, to);
  const grid = document.getElementById(PLACES.designs);
  if (grid) grid.scrollTop = 0;
  redraw();
}

export const visit = (shelf: string) => go({ shelf, sub: '', query: '', within: '' });

let hits: { query: string; from: unknown; wares: readonly Ware[] } = { query: '', from: null, wares: [] };
/** Everything found for the words in the search field. */
export function found(): readonly Ware[] {
  const from = stock();
  if (from && (hits.query !== browsing.query || hits.from !== from))
    hits = { query: browsing.query, from, wares: search(from, browsing.query) };
  return from ? hits.wares : [];
}

export const searching = () => browsing.query.trim() !== '';
export const shelfNow = (): Shelf | undefined => {
  const shelves = stock();
  if (browsing.shelf === 'recent') return recent() ?? shelves?.[0];
  return shelves?.find(({ id }) => id === browsing.shelf) ?? shelves?.[0];
};

export function shown(): readonly Ware[] {
  if (searching()) return found().filter(({ shelf }) => !browsing.within || shelf === browsing.within);
  const { wares = [] } = shelfNow() ?? {};
  return browsing.sub ? wares.filter(({ sub }) => sub === browsing.sub) : wares;
}
