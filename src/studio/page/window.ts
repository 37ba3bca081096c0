import './studio.css';
import { h } from '../../base/page/dom.js';
import { draw, el, markup, type Drawn } from '../../base/page/draw.js';
import { dialog, hide } from '../../base/page/kit/dialog.js';
import { pictureCard, tabs } from '../../base/page/kit/drawn.js';
import type { InboxItem } from '../../office/core/state.js';
import type { Maker } from '../core/channels.js';
import type { Fonts } from './fields.js';
import { badges, form } from './form.js';
import { make } from './make.js';
import { own } from './own.js';
import { runs, whenRunsChange } from './runs.js';
import { signSvg } from './signs.js';
import { dataUrl, newView, type OpenOptions, type StudioView } from './view.js';

const GROUPS = [
  { id: 'all', label: 'All', about: '' },
  { id: 'print', label: 'Print makers', about: 'Ready-to-print products to sell or give' },
  { id: 'logo', label: 'Logos & text', about: 'Your logo or words in 3D, as prints, files and videos' },
  { id: 'tools', label: 'Model tools', about: 'Fix, prepare and batch the models you already have' },
  { id: 'scenes', label: 'Scenes & mockups', about: 'Show your work in rooms, plans and mockups' },
  {
    id: 'photo',
    label: 'Photos',
    about: 'Product photos and sharper, bigger pictures, made on this PC',
  },
];
const NEEDS: Record<string, string> = {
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
    // Whoever types fast doesn't wait for the cards.
    if (timer) search();
    if (!shown) body.querySelector<HTMLElement>('.picture-card')?.click();
  },
});
const layer = dialog({
  id: 'studioBox',
  title: '3D Studio',
  about: "Ready-made makers. Pick one, fill in a few things, and it's made on your PC.",
  size: 'full',
  search: find,
  close,
  body: null,
});
const body = layer.querySelector('.modal-body')!;

let makers: readonly Maker[] = [];
let fonts: Fonts = [];
let tab = 'all';
let shown: StudioView | null = null;
/** A model that the next forms begin with. */
let preset: string | undefined;
/** Kept while a maker is open: drawing it again then costs nothing. */
let shelf: Drawn;
/** Makers whose example picture isn't there. */
const noPicture = new Set(['photo_enlarge']);
let timer = 0;

whenRunsChange(() => {
  if (!layer.hidden) show();
});
// The clock of a run.
setInterval(() => {
  if (!layer.hidden && shown?.jobId) show();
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

export const view = (): StudioView | null => shown;
export const catalogue = (): readonly Maker[] => makers;
export const redraw = (): void => show();

export async function open(options: OpenOptions = {}): Promise<void> {
  const [answer] = await Promise.all([
    plm.studio.catalog().catch(() => null),
    // Which of the photo makers are still to come.
    globalThis.PLM_PHOTO?.ready(),
  ]);
  makers = Array.isArray(answer?.items) ? answer.items : [];
  fonts = answer?.fonts ?? [];
  layer.hidden = false;
  own.office.track('studio:open');
  preset = options.modelUid;
  if (options.tab) tab = options.tab;
  const running = runs.get(options.jobId ?? '')?.view;
  const maker = makers.find(({ id }) => id === options.recipe);
  // An earlier search would hide the makers around this one.
  if (running || maker) find.value = '';
  if (running) openForm(running);
  else if (maker) await pick(maker, options);
  else if (!options.tab && !preset && shown && makers.some(({ id }) => id === shown!.d.id)) show();
  else back();
}

export function close(): void {
  hide(layer);
  const titles = [...runs.values()].map(({ d }) => d.title.toLowerCase());
  if (titles.length === 0) return;
  const what = titles.length === 1 ? `your ${titles[0]}` : `${titles.length} things`;
  own.office.note(`3D Studio is still making ${what}. It lands in your inbox when it's done.`);
}

/** Opens the maker of a result, or of a failure, with what it was made from. */
export async function again({ studio = {} }: InboxItem): Promise<void> {
  await open(studio as OpenOptions);
  if (!makers.some(({ id }) => id === studio.recipe))
    own.office.note("That 3D Studio maker isn't in this version anymore.", true);
}

/** A maker has at most one run in flight: then that one is shown. */
async function pick(maker: Maker, options: OpenOptions = {}): Promise<void> {
  const running = [...runs.values()].find(({ d }) => d.id === maker.id)?.view;
  const next = running ?? newView(maker, { modelUid: preset, ...options });
  openForm(next);
  const { input } = options;
  if (running || !input || maker.needs !== 'image') return;
  const answer = await plm.studio.picture(input).catch(() => null);
  if (!answer?.ok || next.pic || shown !== next) return;
  const { name, mime } = answer;
  next.pic = { path: input, name, mime, url: dataUrl(answer) };
  show();
}

function openForm(next: StudioView): void {
  shown = next;
  show();
  for (const part of body.querySelectorAll('.one-open, .one-open > div')) part.scrollTop = 0;
  globalThis.PLM_PHOTO?.afterForm(next);
}

function back(): void {
  shown = null;
  show();
}

function searchSoon(): void {
  clearTimeout(timer);
  timer = window.setTimeout(search, PAUSE_MS);
}

function search(): void {
  clearTimeout(timer);
  timer = 0;
  if (find.value.trim()) tab = 'all';
  back();
}

function show(): void {
  if (!shown) shelf = grid();
  draw(
    body,
    bar(),
    el('div.shelf#stuGrid', { hidden: shown !== null, 'aria-label': 'Makers' }, shelf),
    shown && one(shown),
  );
}

function one(view: StudioView): Drawn {
  return el(
    'div.kept#stuForm',
    { key: formKey(view) },
    form(view, {
      fonts,
      example,
      back,
      close,
      open,
      changed: show,
      has: (id) => makers.some((maker) => maker.id === id),
      async make() {
        await make(view, () => shown === view && !layer.hidden, show);
        if (shown === view) body.querySelector('#stuRes')?.scrollIntoView({ block: 'nearest' });
      },
    }),
  );
}

const keys = new WeakMap<StudioView, number>();
let lastKey = 0;
/** Each form gets fields of its own. */
function formKey(view: StudioView): number {
  const key = keys.get(view) ?? ++lastKey;
  keys.set(view, key);
  return key;
}

const example = (id: string) => (noPicture.has(id) ? undefined : `assets/studio/${id}.jpg`);

function matching(): Maker[] {
  const words = find.value.trim().toLowerCase();
  return makers.filter(({ title, blurb, id, tips = '' }) =>
    [title, blurb, id.replaceAll('_', ' '), tips].join(' ').toLowerCase().includes(words),
  );
}

function bar(): Drawn {
  const found = matching();
  const count = (id: string) => found.filter(({ group }) => id === 'all' || group === id).length;
  return tabs(
    'Kinds of makers',
    GROUPS.map(({ id, label }) => ({ id, label, count: count(id) })),
    tab,
    (id) => {
      tab = id;
      back();
      body.querySelector('.shelf')!.scrollTop = 0;
    },
  );
}

function grid(): Drawn {
  if (makers.length === 0)
    return el(
      'p',
      "The 3D Studio makers aren't installed in this copy of Pelmora. Update the app to get them.",
    );
  const found = matching();
  const sections = GROUPS.slice(1).flatMap(({ id, label, about }) => {
    const list = found.filter(({ group }) => group === id && (tab === 'all' || tab === id));
    if (list.length === 0) return [];
    return [
      el(
        'section',
        { key: id, class: id },
        el('h3.shelf-title', label, el('small', about)),
        el('div.cards', list.map(card)),
      ),
    ];
  });
  if (sections.length > 0) return sections;
  const everything = () => {
    find.value = '';
    back();
  };
  return el(
    'p',
    `Nothing matches "${find.value.trim()}". `,
    el('button.link', { type: 'button', onclick: everything }, 'Show everything'),
  );
}

function card(maker: Maker): Drawn {
  const { id, title, blurb, icon, needs = 'none', output } = maker;
  const kind = output === 'model' ? '3D print' : 'Files';
  return pictureCard({
    key: id,
    picture: example(id),
    name: title,
    about: blurb,
    note: [[kind, NEEDS[needs]].filter(Boolean).join(' · '), badges(maker)],
    mark: markup(signSvg(icon), 'span.stu-sign'),
    onclick: () => void pick(maker),
  });
}
