import { el, type Drawn } from '../../../base/page/draw.js';
import { sideList } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import { nothing as none } from '../../../base/page/kit/news.js';
import type { Shelf } from '../../../parts/core/shelves.js';
import { FIRST_SHELF, PLACES } from '../../core/places.js';
import { icon } from '../frame/icons.js';
import { moveByArrows } from '../frame/rail.js';
import { newEmpty } from '../new_models.js';
import { closePanel, redrawNow, workshop } from '../state.js';
import { browsing, found, go, searching, shelfNow, shown, visit } from './browse.js';
import { hasFigure, waitingFor } from './place.js';
import { failedToLoad, recent, stock, tryAgain } from './stock.js';
import { focusTile, tileGrid } from './tiles.js';

/**
 * The Library fills the window. The elements are in the order for the Tab key: search, categories, subcategories,
 * tiles, buttons. The style sheet arranges them differently.
 */
export function libraryScreen(): Drawn {
  const shelves = stock();
  return el(
    `section#${PLACES.library}.lib`,
    { 'aria-label': 'Library' },
    searchField(),
    shelves ? categories(shelves) : el('nav.lib-side'),
    el(
      'div.lib-shelf',
      shelves
        ? shown().length > 0
          ? [title(), tileGrid()]
          : nothingFound()
        : failedToLoad
          ? none("The Library couldn't be opened.", null, press('Try again', tryAgain))
          : el('div.lib-grid.lib-coming', { 'aria-busy': 'true' }, EMPTY_TILES),
    ),
    bottomLine(),
    el(
      'div.lib-ways',
      press('Find me a model', () => PLM_FINDMODEL(browsing.query.trim() || undefined), '', {
        title: 'Search free model sites on the web',
      }),
      press('×', closePanel, 'quiet sign', { id: PLACES.closeLibrary, 'aria-label': 'Close the Library' }),
    ),
  );
}

/** Empty tiles while the Library is loading. */
const EMPTY_TILES = Array.from({ length: 18 }, (_, i) => el('i', { key: i }));

function searchField(): Drawn {
  const input = (event: Event) => go({ query: (event.target as HTMLInputElement).value, within: '' });
  return el(
    'label.lib-search',
    icon('search'),
    el(`input#${PLACES.search}.input`, {
      type: 'text',
      role: 'searchbox',
      placeholder: 'Search all designs and parts',
      'aria-label': 'Search all designs and parts',
      autocomplete: 'off',
      spellcheck: false,
      maxlength: 120,
      value: browsing.query,
      oninput: input,
      onkeydown: (event) => {
        if (event.key === 'ArrowDown' || event.key === 'Enter') {
          // Updates the results first, in case the owner types fast.
          redrawNow();
          focusTile(0);
        } else if (event.key !== 'Escape') return;
        else if (browsing.query) go({ query: '', within: '' });
        else closePanel();
        event.preventDefault();
        event.stopPropagation();
      },
    }),
    browsing.query &&
      el(
        'button',
        {
          id: PLACES.clearSearch,
          type: 'button',
          'aria-label': 'Clear the search',
          tabindex: -1,
          onclick: () => {
            go({ query: '', within: '' });
            document.getElementById(PLACES.search)?.focus();
          },
        },
        '×',
      ),
  );
}

const sum = (all: readonly Shelf[]) => all.reduce((n, { wares }) => n + wares.length, 0);

function categories(all: readonly Shelf[]): Drawn {
  const of = (group: Shelf['group']) => all.filter((shelf) => shelf.group === group);
  const designs = of('designs');
  const figure = of('figure');
  const starters = of('starters');
  const lately = recent();
  const now = shelfNow()?.id;
  const open = browsing.figureParts || figure.some(({ id }) => id === now);
  return el(
    'nav.lib-side',
    { 'aria-label': 'Categories' },
    searching()
      ? [el('h3', { key: 'found' }, 'Found in'), foundIn(all)]
      : [
          el('h3', { key: 'designs' }, 'Print-ready designs', count(sum(designs))),
          list('Categories', [...(lately ? [lately] : []), ...designs], { id: PLACES.shelves }),
          figure.length > 0 &&
            el(
              'div.lib-figure',
              { key: 'figure' },
              el(
                'button.lib-fold',
                {
                  type: 'button',
                  'aria-expanded': String(open),
                  onclick: () => {
                    browsing.figureParts = !open;
                    if (open && figure.some(({ id }) => id === now)) visit(FIRST_SHELF);
                    else if (!open) visit(figure[0].id);
                  },
                },
                'Parts for a figure',
                count(sum(figure)),
              ),
              open && list('Parts for a figure', figure),
            ),
        ],
    el(
      'div.lib-starters',
      { key: 'starters' },
      el('h3', 'New from a starter'),
      el(
        'div',
        starters.map(({ id, label }) =>
          press(label, () => visit(id), 'small', {
            key: id,
            'data-tab': id,
            'aria-pressed': String(!searching() && id === now),
          }),
        ),
      ),
      !workshop.editing &&
        el('button.link', { type: 'button', onclick: () => void newEmpty() }, 'Start an empty model'),
    ),
  );
}

const count = (n: number) => el('span.num', n);

const entry = ({ id, label, wares }: Shelf) => ({ id, label, count: wares.length });

function list(label: string, shelves: readonly Shelf[], own?: { id: string }): Drawn {
  return sideList(label, shelves.map(entry), shelfNow()?.id ?? null, visit, own);
}

function foundIn(all: readonly Shelf[]): Drawn {
  const hits = found();
  const within = all
    .map(({ id, label }) => ({ id, label, count: hits.filter(({ shelf }) => shelf === id).length }))
    .filter(({ count: n }) => n > 0)
    .sort((a, b) => b.count - a.count);
  return sideList(
    'Found in',
    [{ id: '', label: 'Everything', count: hits.length }, ...within],
    browsing.within,
    (id) => go({ within: id }),
    { id: PLACES.shelves },
  );
}

function title(): Drawn {
  const wares = shown();
  if (searching())
    return el(
      'header.lib-title',
      { key: 'title' },
      el('h2', `${wares.length} ${wares.length === 1 ? 'design' : 'designs'} for "${browsing.query.trim()}"`),
    );
  const { label, subs, wares: whole } = shelfNow()!;
  const chip = (sub: string, words: string, n: number) =>
    el(
      'button',
      { key: sub, type: 'button', 'aria-pressed': String(sub === browsing.sub), onclick: () => go({ sub }) },
      words,
      count(n),
    );
  return el(
    'header.lib-title',
    { key: 'title' },
    el('h2', label),
    subs.length > 1 &&
      el(
        'div.lib-subs',
        { role: 'group', 'aria-label': label, onkeydown: moveByArrows },
        chip('', 'All', whole.length),
        subs.map((sub) => chip(sub.label, sub.label, sub.count)),
      ),
  );
}

function nothingFound(): Drawn {
  const words = browsing.query.trim();
  return none(
    `Nothing here for "${words}".`,
    'Other makers may have it: look on the free model sites.',
    press(`Find "${words.slice(0, 40)}" on the web`, () => PLM_FINDMODEL(words), 'primary'),
  );
}

/** The line at the bottom describes the tile under the mouse or with the focus. Errors come first. */
function bottomLine(): Drawn {
  const { news } = workshop;
  const ware = shown().find(({ id }) => id === browsing.tile);
  const waiting = waitingFor();
  const text = news?.bad
    ? el('p.message.bad', news.text)
    : waiting
      ? el('p', el('b', waiting.name), ' goes onto a figure. Pick one, and it comes wearing it.')
      : ware && el('p', el('b', ware.name), ' ', ware.about);
  const does = !ware?.part
    ? 'Click to start a new model'
    : ware.part.kind === 'design'
      ? 'Click to put it on the build plate'
      : hasFigure()
        ? 'Click to use it on your figure'
        : 'Click to pick a figure for it';
  return el(
    'footer.lib-line',
    { role: 'status' },
    text ?? el('p.hint', 'Point at something to read what it is.'),
    ware && !waiting && el('span.hint', does),
  );
}
