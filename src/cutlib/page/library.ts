import './cutlib.css';
import { attempt } from '../../base/page/attempt.js';
import { h } from '../../base/page/dom.js';
import { draw, el, type Drawn } from '../../base/page/draw.js';
import { dialog } from '../../base/page/kit/dialog.js';
import { sideList } from '../../base/page/kit/choose.js';
import { pictureCard } from '../../base/page/kit/drawn.js';
import type { CutTemplate } from '../core/catalog.js';
import type { CutLibrary } from '../core/channels.js';
import { search } from '../core/search.js';
import { nothing } from '../../base/page/kit/news.js';
import { cut } from './calls.js';
import { OneTemplate } from './one_template.js';
import { Pictures } from './pictures.js';
import { SCISSORS } from './signs.js';
import { close, ST } from './state.js';

const USE_SHORT: Record<string, string> = {
  vinyl: 'Vinyl',
  paper: 'Cardstock',
  layered: 'Layered',
  laser: 'Laser',
  any: 'Any material',
};
const ALL = 'all';

const searchField = h('input.input#cutlSearch', {
  type: 'search',
  placeholder: 'Search: ornament, name, wedding...',
  'aria-label': 'Search the cut-file library',
  spellcheck: 'false',
  autocomplete: 'off',
  oninput: () => choose(ST.cat),
});
const layer = dialog({
  id: 'cutlBox',
  prefix: 'cutl',
  title: 'Cut-file library',
  about:
    'Ready-made cut files for Cricut, Silhouette and laser cutters. Pick one, type your words, make the files.',
  sign: SCISSORS,
  size: 'full',
  search: searchField,
  close,
  body: null,
});
const body = layer.querySelector('.modal-body')!;

let openTemplate: OneTemplate | undefined;
/** The grid of templates. It isn't drawn again while a template is open. */
let grid: Drawn;
const pictures = new Pictures(render, ST.thumbs);
let observer: IntersectionObserver | undefined;

export async function open(): Promise<void> {
  ST.open = true;
  layer.hidden = false;
  if (openTemplate) openTemplate.focus();
  if (ST.data) return;
  draw(body, el('p.shelf', el('span.spinner', 'Opening the library...')));
  const answer = await attempt(cut.catalog());
  if (answer.ok) {
    ST.data = answer;
    render();
  } else {
    const why = answer.error ?? "The library couldn't open. Try again.";
    draw(body, el('p.shelf', el('span.message.bad', { role: 'alert' }, why)));
  }
}

function render(): void {
  if (!ST.data) return;
  if (!openTemplate) grid = browse(ST.data);
  draw(
    body,
    el('div.beside-list.cut-library', { hidden: openTemplate !== undefined }, grid),
    openTemplate?.view(),
  );
  if (!openTemplate) loadPicturesNearView();
}

/** Shows a category or the search results, scrolled to the top. */
function choose(id: string): void {
  ST.cat = id;
  ST.q = searchField.value;
  back();
  body.querySelector('.shelf')?.scrollTo(0, 0);
}

function back(): void {
  openTemplate = undefined;
  Object.assign(ST, { view: 'grid', t: null, result: null, err: '' });
  render();
}

function pick(template: CutTemplate): void {
  if (!ST.data) return;
  ST.view = 'detail';
  openTemplate = new OneTemplate(template, ST.data, pictures.get(template.id), {
    changed: render,
    back,
    body,
  });
  render();
  openTemplate.focus();
}

function browse({ cats, templates, licence }: CutLibrary): Drawn {
  const query = ST.q.trim();
  const categories = [{ id: ALL, label: 'Everything', count: templates.length }, ...cats];
  const labelOf = (id: string) => categories.find((kind) => kind.id === id)?.label;
  const list = query
    ? search({ templates, cats }, query)
    : templates.filter(({ cat }) => ST.cat === ALL || cat === ST.cat);
  return [
    el(
      'div.list-side',
      sideList('Kinds of cut files', categories, query ? null : ST.cat, (id) => {
        searchField.value = '';
        choose(id);
      }),
      el('p.hint', licence),
    ),
    el(
      'div.shelf',
      el('h3', query ? `${list.length} found` : labelOf(ST.cat)),
      el(
        'div.cards#cutlGrid',
        { role: 'group', 'aria-label': 'Templates' },
        list.length === 0 &&
          nothing(`Nothing matches "${query}".`, 'Try another word, like "name", "heart" or "sign".'),
        list.map((template) => {
          const { id, name, cat, use } = template;
          const picture = pictures.get(id);
          return pictureCard({
            key: id,
            picture: picture?.url,
            look: picture?.dark ? 'dark' : '',
            name,
            title: name,
            note: query ? `${labelOf(cat)} · ${USE_SHORT[use]}` : USE_SHORT[use],
            onclick: () => pick(template),
          });
        }),
      ),
    ),
  ];
}

/** Loads the missing picture of a card when the card comes near the visible part of the grid. */
function loadPicturesNearView(): void {
  observer ??= new IntersectionObserver(
    (seen) => {
      for (const { target, isIntersecting } of seen)
        pictures.near((target as HTMLElement).dataset.id!, isIntersecting);
    },
    { root: body.querySelector('.shelf'), rootMargin: '300px' },
  );
  for (const card of body.querySelectorAll('.picture-card:not(:has(img))')) observer.observe(card);
}
