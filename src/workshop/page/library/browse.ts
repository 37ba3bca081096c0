import { search } from '../../../parts/core/search.js';
import type { Shelf, Ware } from '../../../parts/core/shelves.js';
import { FIRST_SHELF, PLACES } from '../../core/places.js';
import { redraw } from '../state.js';
import { recent, stock } from './stock.js';

/** Where the owner is in the Library; it opens there again. */
export const at = {
  shelf: FIRST_SHELF,
  sub: '',
  query: '',
  /** While searching: hits of this shelf only. */
  within: '',
  figureParts: false,
  scroll: 0,
  /** The tile that Tab comes to, and that the line at the bottom tells of. */
  tile: '',
};

export function go(to: Partial<typeof at>): void {
  Object.assign(at, { scroll: 0, tile: '' }, to);
  const grid = document.getElementById(PLACES.designs);
  if (grid) grid.scrollTop = 0;
  redraw();
}

export const visit = (shelf: string) => go({ shelf, sub: '', query: '', within: '' });

let hits: { query: string; from: unknown; wares: readonly Ware[] } = { query: '', from: null, wares: [] };
/** Everything found for the words in the search field. */
export function found(): readonly Ware[] {
  const from = stock();
  if (from && (hits.query !== at.query || hits.from !== from))
    hits = { query: at.query, from, wares: search(from, at.query) };
  return from ? hits.wares : [];
}

export const searching = () => at.query.trim() !== '';
export const shelfNow = (): Shelf | undefined => {
  const all = stock();
  if (at.shelf === 'recent') return recent() ?? all?.[0];
  return all?.find(({ id }) => id === at.shelf) ?? all?.[0];
};

export function shown(): readonly Ware[] {
  if (searching()) return found().filter(({ shelf }) => !at.within || shelf === at.within);
  const { wares = [] } = shelfNow() ?? {};
  return at.sub ? wares.filter(({ sub }) => sub === at.sub) : wares;
}
