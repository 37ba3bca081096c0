import { finder, folded } from '../../base/core/find.js';
import { inside } from '../../base/core/listed.js';
import { sysText } from '../../base/core/system_words.js';
import '../../base/page/letterings.css';
import './studio.css';
import { h } from '../../base/page/dom.js';
import { draw, el, markup, type Drawn } from '../../base/page/draw.js';
import { dialog, hide } from '../../base/page/kit/dialog.js';
import { tabs } from '../../base/page/kit/choose.js';
import { pictureCard, press } from '../../base/page/kit/drawn.js';
import { nothing } from '../../base/page/kit/news.js';
import type { InboxItem } from '../../office/core/state.js';
import type { MakerDescriptor } from '../core/channels.js';
import { stuBadges, stuRenderForm } from './form.js';
import { stuGo } from './make.js';
import { shownAs } from './inputs.js';
import { own } from './own.js';
import { whenRunsChange } from './runs.js';
import { signSvg } from './signs.js';
import { STU } from './state.js';
import { renewed, viewAgain, type StudioOpenOptions, type StudioRerun, type StudioView } from './view.js';

const STU_GROUPS = [
  { id: 'all', label: 'All', about: '' },
  { id: 'print', label: 'Print makers', about: 'Ready-to-print products to sell or give' },
  { id: 'logo', label: 'Logos & text', about: 'Your logo or words in 3D, as prints, files and videos' },
  { id: 'tools', label: 'Model tools', about: 'Fix, prepare and batch the models you already have' },
  { id: 'scenes', label: 'Scenes & mockups', about: 'Show your work in rooms, plans and mockups' },
  {
    id: 'photo',
    label: 'Photos',
    about: sysText`Product photos and sharper, bigger pictures, made on this PC`,
  },
];
const STU_NEEDS: Record<string, string> = {
  image: 'From a picture',
  model: 'Uses one of your models',
  models: 'Uses your models',
};
const PAUSE_MS = 120;

const find = h('input.input#stuSearch', {
  type: 'search',
  placeholder: 'Search the studio',
  'aria-label': 'Search the 3D Studio',
  spellcheck: 'false',
  autocomplete: 'off',
  oninput: searchSoon,
  onkeydown(event) {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    // Enter searches at once, without the usual pause after typing.
    if (timer) search();
    if (!STU.view) body.querySelector<HTMLElement>('.picture-card')?.click();
  },
});
const layer = dialog({
  id: 'studioBox',
  prefix: 'stu',
  title: '3D Studio',
  about: sysText`Ready-made makers. Pick one, fill in a few things, and it's made on your PC.`,
  size: 'full',
  search: find,
  close: closeStudio,
  body: null,
});
const body = layer.querySelector('.modal-body')!;

/** The catalog as it was last drawn. Reused while a maker is open, so that redrawing the window stays fast. */
let catalog: Drawn;
const noPicture = new Set(['photo_enlarge']);
let timer = 0;

whenRunsChange(() => {
  if (!layer.hidden) show();
});
// Updates the clock of a running maker.
setInterval(() => {
  if (!layer.hidden && STU.view?.jobId) show();
}, 1000);
body.addEventListener(
  'error',
  ({ target }) => {
    const id = target instanceof HTMLImageElement && /assets\/studio\/(\w+)\.jpg/.exec(target.src)?.[1];
    if (!id) return;
    noPicture.add(id);
    show();
  },
  true,
);

export const redraw = (): void => show();

export async function openStudio(options: StudioOpenOptions = {}): Promise<void> {
  // The photo add-on knows which photo makers are still "coming soon".
  await Promise.all([stuLoad(), globalThis.PLM_PHOTO?.ready()]);
  layer.hidden = false;
  own.office.track('studio:open');
  STU.pre = options.modelUid;
  if (options.tab) STU.tab = options.tab;
  const running = STU.jobs.get(options.jobId ?? '')?.view;
  const maker = STU.cat.find(({ id }) => id === options.recipe);
  // Clears the search, which would hide other makers or the selected group.
  if (running || maker || options.tab) STU.q = find.value = '';
  if (running) stuShowForm(running);
  else if (maker) await stuOpenForm(maker, options);
  else if (!options.tab && !STU.pre && STU.view && STU.cat.some(({ id }) => id === STU.view!.d.id))
    stuShowForm(STU.view);
  else stuShowGrid();
}

async function stuLoad(): Promise<void> {
  const answer = await plm.studio.catalog().catch(() => null);
  STU.cat = Array.isArray(answer?.items) ? answer.items : [];
  STU.fonts = answer?.fonts ?? [];
  const { view } = STU;
  const fresh = view && !view.jobId && STU.cat.find(({ id }) => id === view.d.id);
  if (fresh) STU.view = renewed(view, fresh);
}

export function closeStudio(): void {
  hide(layer);
  const titles = [...STU.jobs.values()].map(({ d }) => inside(d.title));
  if (titles.length === 0) return;
  const what = titles.length === 1 ? `your ${titles[0]}` : `${titles.length} things`;
  own.office.note(`3D Studio is still making ${what}. It lands in your inbox when it's done.`);
}

/** Opens the maker of a result or a failure, with the values and files that it was made from. */
export async function stuAgain({ studio = {}, error, uid }: InboxItem): Promise<void> {
  await openStudio({ ...(studio as StudioRerun), failure: error ? uid : undefined });
  if (!STU.cat.some(({ id }) => id === studio.recipe))
    own.office.note("That 3D Studio maker isn't in this version anymore.", true);
}

/**
 * Opens a maker's form. If the maker is already running, shows that run, because each maker runs only once at a time.
 */
async function stuOpenForm(maker: MakerDescriptor, options: StudioOpenOptions = {}): Promise<void> {
  const running = [...STU.jobs.values()].find(({ d }) => d.id === maker.id)?.view;
  const next = running ?? (await viewAgain(maker, { modelUid: STU.pre, ...options }));
  stuShowForm(next);
  const { input } = options;
  if (running || !input || maker.needs !== 'image') return;
  const answer = await plm.studio.picture(input).catch(() => null);
  if (!answer?.ok) return;
  const url = await shownAs(answer).catch(() => '');
  if (!url || next.pic || STU.view !== next) return;
  const { name, mime } = answer;
  next.pic = { path: input, name, mime, url };
  show();
}

function stuShowForm(next: StudioView): void {
  STU.view = next;
  show();
  for (const part of body.querySelectorAll('.one-open, .one-open > div')) part.scrollTop = 0;
  globalThis.PLM_PHOTO?.afterForm(next);
}

function stuShowGrid(): void {
  STU.view = null;
  show();
}

function searchSoon(): void {
  clearTimeout(timer);
  timer = window.setTimeout(search, PAUSE_MS);
}

function search(): void {
  clearTimeout(timer);
  timer = 0;
  STU.q = find.value;
  if (STU.q.trim()) STU.tab = 'all';
  stuShowGrid();
}

function show(): void {
  if (!STU.view) catalog = stuGrid();
  draw(
    body,
    stuTabs(),
    el(
      'div.shelf#stuGrid',
      { hidden: STU.view !== null, role: 'tabpanel', 'aria-labelledby': `stuTabs-${STU.tab}` },
      catalog,
    ),
    STU.view ? openForm(STU.view) : el('div#stuForm', { key: 'none', hidden: true }),
  );
}

function openForm(view: StudioView): Drawn {
  return el(
    'div.kept#stuForm',
    { key: formKey(view) },
    stuRenderForm(view, {
      example,
      back: stuShowGrid,
      close: closeStudio,
      open: openStudio,
      changed: show,
      has: (id) => STU.cat.some((maker) => maker.id === id),
      async make() {
        await stuGo(view, () => STU.view === view && !layer.hidden, show);
        if (STU.view === view) body.querySelector('.done')?.scrollIntoView({ block: 'nearest' });
      },
    }),
  );
}

const keys = new WeakMap<StudioView, number>();
let lastKey = 0;
/** Returns a key that is different for each form, so that forms never share their input elements. */
function formKey(view: StudioView): number {
  const key = keys.get(view) ?? ++lastKey;
  keys.set(view, key);
  return key;
}

const example = (id: string) => (noPicture.has(id) ? undefined : `assets/studio/${id}.jpg`);

/**
 * Returns the makers that match the search. Those with a matching title come first, because Enter opens the first
 * card.
 */
function stuFound(): MakerDescriptor[] {
  const found = foundBy(STU.q);
  // "Name tags for coats" are name tags.
  return found.length > 0 ? found : foundBy(STU.q.replace(/(?<=\w) for .*/i, ''));
}

function foundBy(typed: string): MakerDescriptor[] {
  const matches = finder(typed);
  const isName = (name: string) => matches(folded(name));
  // A search for "wedding ring" also finds the maker with the names "keyring" and "wedding". That one comes later.
  const rank = ({ title, alsoCalled = '' }: MakerDescriptor) =>
    isName(title) ? 2 : Number(alsoCalled.split(', ').some(isName));
  return STU.cat
    .filter(({ title, blurb, alsoCalled, id, tips }) =>
      matches(folded([title, blurb, alsoCalled, id.replaceAll('_', ' '), tips].join(' '))),
    )
    .sort((a, b) => rank(b) - rank(a));
}

function stuTabs(): Drawn {
  const found = stuFound();
  const count = (id: string) => found.filter(({ group }) => id === 'all' || group === id).length;
  return tabs(
    'Kinds of makers',
    STU_GROUPS.map(({ id, label }) => ({ id, label, count: count(id) })),
    STU.tab,
    (id) => {
      STU.tab = id;
      stuShowGrid();
      body.querySelector('.shelf')!.scrollTop = 0;
    },
    // While a form is open, no tab is selected.
    { id: 'stuTabs', selected: STU.view === null },
  );
}

function stuGrid(): Drawn {
  if (STU.cat.length === 0)
    return el(
      'p',
      "The 3D Studio makers aren't installed in this copy of Pelmora. Update the app to get them.",
    );
  const found = stuFound();
  const sections = STU_GROUPS.slice(1).flatMap(({ id, label, about }) => {
    const list = found.filter(({ group }) => group === id && (STU.tab === 'all' || STU.tab === id));
    if (list.length === 0) return [];
    return [
      el(
        'section',
        { key: id, class: id },
        el('h3.shelf-title', label, el('small', about)),
        el('div.cards', list.map(stuCard)),
      ),
    ];
  });
  if (sections.length > 0) return sections;
  const everything = () => {
    STU.q = find.value = '';
    stuShowGrid();
  };
  return nothing(
    `Nothing matches "${STU.q.trim()}".`,
    'Try another word, or look through all makers.',
    press('Show everything', everything),
  );
}

function stuCard(maker: MakerDescriptor): Drawn {
  const { id, title, blurb, icon, needs = 'none', output } = maker;
  const kind = output === 'model' ? '3D print' : 'Files';
  return pictureCard({
    key: id,
    picture: example(id),
    name: title,
    about: blurb,
    note: [[kind, STU_NEEDS[needs]].filter(Boolean).join(' · '), stuBadges(maker)],
    mark: markup(signSvg(icon), 'span.stu-sign'),
    onclick: () => void stuOpenForm(maker),
  });
}
