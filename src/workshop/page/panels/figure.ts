import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Edit } from '../../../editor/core/contract.js';
import type { Part } from '../../core/parts.js';
import { sizeOf } from '../../core/place.js';
import { chosen, step } from '../actions.js';
import { visit } from '../library/browse.js';
import { adjust, gestureEnds, valueOf } from '../live.js';
import type { Panel } from '../panel.js';
import { closePanel, LIBRARY, openPanel, redraw, redrawNow, say, workshop } from '../state.js';
import { colorRow } from '../side/colors.js';
import { stage } from '../view/view.js';

type Figure = NonNullable<Part['record']['figure']>;

/** For what the engine calls differently than people do; the others are said as they are. */
const WORDS: Record<string, string> = {
  hips: 'Hands on hips',
  crossed: 'Arms crossed',
  hold: 'Ready to hold',
  grip2: 'With both hands',
  grip: 'Holding',
  sit: 'Sitting',
  walk: 'Walking',
  run: 'Running',
  think: 'Thinking',
  wave: 'Waving',
  hero: 'Heroic',
  space: 'Astronaut',
  none: 'None',
  auto: 'By itself',
};
const said = (id: string) => WORDS[id] ?? id[0].toUpperCase() + id.slice(1).replaceAll('_', ' ');

const HANDS = ['auto', 'open', 'relaxed', 'fist', 'grip'] as const;
const FACES = ['neutral', 'smile', 'laugh', 'sad', 'angry', 'surprised', 'wink', 'sleepy'] as const;
const SKINS = ['#ffdcc2', '#f0c09a', '#dba27a', '#b97a50', '#8a5434', '#5c3622', '#8fc06b'];
const BASES = [
  { id: 'round', label: 'Round' },
  { id: 'square', label: 'Square' },
  { id: 'hex', label: 'Hexagon' },
  { id: 'none', label: 'None' },
] as const;
/** How tall tabletop figures are. */
const HEIGHTS = [
  { id: '28', label: '28 mm' },
  { id: '32', label: '32 mm' },
  { id: '54', label: '54 mm' },
  { id: '75', label: '75 mm' },
] as const;

const TABS = [
  { id: 'pose', label: 'Pose' },
  { id: 'body', label: 'Body' },
  { id: 'outfit', label: 'Outfit' },
  { id: 'mini', label: 'Mini' },
] as const;

const now = {
  tab: 'pose' as (typeof TABS)[number]['id'],
  height: '32' as (typeof HEIGHTS)[number]['id'],
  base: 'round' as (typeof BASES)[number]['id'],
  resin: false,
};

function set(changes: Partial<typeof now>): void {
  Object.assign(now, changes);
  redraw();
}

/** The chosen figure, or that of the chosen hat; else the first there is. */
function figureNow(): Part | undefined {
  const figures = workshop.editing?.parts.filter(({ record }) => record.figure) ?? [];
  const [one] = chosen();
  return figures.find(({ id }) => id === one?.id || id === one?.record.on) ?? figures[0];
}

/** A character from elsewhere gets joints of its own, and then takes poses too. */
function adopting(): Drawn {
  const { parts } = workshop.editing!;
  const [one] = chosen().length ? chosen() : parts;
  const own = one && !one.record.figure && !one.record.on && ['mesh', 'design'].includes(one.record.kind);
  if (!own || (!chosen().length && parts.length > 1)) return null;
  const [wide, deep, high] = sizeOf(one.record);
  // No box and no ball is offered legs.
  if (high < 0.8 * wide || high < 1.3 * deep || one.record.faces < 500) return null;
  return el(
    'section.stack.tight',
    { key: 'adopt' },
    el('h3', 'A character of your own'),
    el(
      'p.hint',
      `Does ${one.record.name} stand on two legs, its arms hanging or stretched out? Then it can learn to move.`,
    ),
    press('Make it movable', () => step('Finding its joints…', { op: 'motion_rig', id: one.id }), 'block'),
  );
}

/** The figure that a mini was made of can be posed and dressed again, also after saving. */
function bringBack(): Drawn {
  const minis = workshop.editing!.parts.filter(({ record }) => record.instead_of);
  const mini = minis.find(({ id }) => id === chosen()[0]?.id) ?? minis[0];
  if (!mini) return null;
  // Its copies and pieces stand for the same figure.
  const [first] = mini.record.instead_of!;
  const ids = minis.filter(({ record }) => record.instead_of!.includes(first)).map(({ id }) => id);
  return el(
    'section.stack.tight',
    { key: 'back' },
    el('h3', 'The figure behind your mini'),
    el('p.hint', `${mini.record.name} was made from a figure that is kept in this model and isn't printed.`),
    press(
      'Bring the figure back',
      async () => {
        if (!(await step('Bringing the figure back…', { op: 'delete', ids }))) return;
        stage().fit();
        say('Here is your figure again. Change it, then make a new mini.');
      },
      'block primary',
    ),
  );
}

/** Nobody is here yet. */
const start = () =>
  el(
    'section.stack.tight',
    el('p', 'There is no figure here yet.'),
    el('p.hint', 'Start with a person or an animal from the Library, then pose and dress it here.'),
    press(
      'Pick a figure',
      () => {
        openPanel(LIBRARY);
        visit('s:bodies');
      },
      'primary',
    ),
  );

function body(): Drawn {
  const part = figureNow();
  if (!part) return bringBack() ?? [adopting(), start()];
  const figure = part.record.figure!;
  return [
    el(
      'section.figure-tabs',
      { key: 'tabs' },
      segments('What to change', TABS, now.tab, (tab) => set({ tab })),
    ),
    { pose: posing, body: shaping, outfit: dressing, mini: shrinking }[now.tab](part.id, figure),
    bringBack(),
    adopting(),
  ];
}

/** A change that shows at once, as one step. */
function once(name: string, value: string, op: Edit, text = 'Moving…'): void {
  gestureEnds();
  adjust(name, value, op, text);
  gestureEnds();
}

function choices(
  label: string,
  all: readonly string[],
  current: string | undefined,
  pick: (id: string) => void,
): Drawn {
  return el(
    'div.figure-choices',
    { role: 'group', 'aria-label': label },
    all.map((id) =>
      el(
        'button',
        { key: id, type: 'button', 'aria-pressed': String(id === current), onclick: () => pick(id) },
        said(id),
      ),
    ),
  );
}

function posing(id: string, figure: Figure): Drawn {
  const pose = valueOf(`${id} pose`, figure.pose);
  const hands = valueOf(`${id} hands`, figure.hands);
  return el(
    'section.stack.tight',
    { key: 'pose' },
    choices('Pose', figure.poses, pose, (to) =>
      once(`${id} pose`, to, { op: 'pose', id, pose: to, sliders: straight(figure) }),
    ),
    figure.outfits.length > 0 && [
      el('h3', 'Hands'),
      choices('Hands', HANDS, hands, (to) =>
        once(`${id} hands`, to, { op: 'pose', id, pose: 'current', hands: to as (typeof HANDS)[number] }),
      ),
    ],
    el('h3', 'A little more'),
    sliders(id, figure, 'pose'),
  );
}

/** A pose is taken as it is meant, without what was pulled before. */
const straight = ({ sliders: all }: Figure) =>
  Object.fromEntries(all.filter(({ group }) => group === 'pose').map(({ id }) => [id, 0]));

function sliders(id: string, figure: Figure, group: 'pose' | 'shape'): Drawn {
  return figure.sliders
    .filter((one) => one.group === group)
    .map(({ id: slider, label, min, max, value: known }) => {
      const name = `${id} ${slider}`;
      const value = valueOf(name, known);
      const to = (next: number) => {
        const part = { [slider]: next };
        const op: Edit =
          group === 'pose'
            ? { op: 'pose', id, pose: 'current', sliders: part }
            : { op: 'shape', id, sliders: part };
        if (next !== value) adjust(name, next, op, group === 'pose' ? 'Moving…' : 'Changing the body…');
      };
      const read = (event: Event) => Number((event.target as HTMLInputElement).value);
      // From the middle, where it was made, to either side.
      const [zero, at] = [0, value].map((v) => (100 * (v - min)) / (max - min));
      return el(
        'label.slider.figure-slider',
        { key: slider },
        el('span', label),
        el('input', {
          type: 'range',
          min,
          max,
          value,
          style: `--from: ${Math.min(zero, at)}%; --part: ${Math.max(zero, at)}%`,
          title: 'Double-click for the middle',
          oninput: (event) => to(read(event)),
          onchange: (event) => {
            to(read(event));
            gestureEnds();
          },
          ondblclick: () => {
            to(0);
            gestureEnds();
          },
        }),
      );
    });
}

function shaping(id: string, figure: Figure): Drawn {
  const own = figure.body === 'own';
  const face = valueOf(`${id} face`, figure.face ?? '');
  return el(
    'section.stack.tight',
    { key: 'body' },
    el('h3', figure.outfits.length ? 'Skin' : 'Coat'),
    colorRow(
      'Skin',
      valueOf(`${id} skin`, figure.skin),
      (color) => once(`${id} skin`, color, { op: 'skin', id, color }, 'Coloring…'),
      7,
      SKINS,
    ),
    !own && [
      el('h3', 'Expression'),
      choices('Expression', FACES, face, (to) =>
        once(
          `${id} face`,
          to,
          { op: 'expression', id, face: to as (typeof FACES)[number] },
          'Changing the face…',
        ),
      ),
    ],
    figure.sliders.some(({ group }) => group === 'shape') && [
      el('h3', 'Body shape'),
      sliders(id, figure, 'shape'),
    ],
  );
}

function dressing(id: string, figure: Figure): Drawn {
  const shelf = (to: string) => () => {
    openPanel(LIBRARY);
    visit(to);
  };
  return el(
    'section.stack.tight',
    { key: 'outfit' },
    figure.outfits.length > 0 && [
      el('p.hint', 'A whole outfit takes the place of what it wears. The hair stays.'),
      choices(
        'Outfit',
        figure.outfits,
        undefined,
        (outfit) => void step('Getting dressed…', { op: 'dress', id, outfit }),
      ),
    ],
    el('h3', 'One by one'),
    el(
      'div.figure-choices',
      [
        ['p:clothes', 'Clothes and hats'],
        ['p:hair', 'Hair'],
        ['p:face', 'Glasses and beards'],
        ['p:weapons', 'Swords and shields'],
        ['p:props', 'Things to hold'],
        ['p:fantasy', 'Horns and wings'],
      ].map(([to, label]) => el('button', { key: to, type: 'button', onclick: shelf(to) }, label)),
    ),
  );
}

function shrinking(id: string): Drawn {
  return el(
    'section.stack.tight',
    { key: 'mini' },
    el('p.hint', 'The figure with all it wears becomes one solid piece on a base, ready to print and paint.'),
    el('h3', 'Height'),
    segments('Height', HEIGHTS, now.height, (height) => set({ height })),
    el('h3', 'Base'),
    segments('Base', BASES, now.base, (base) => set({ base })),
    el(
      'label.check',
      el('input', { type: 'checkbox', checked: now.resin, onchange: () => set({ resin: !now.resin }) }),
      el('span', 'For a resin printer', el('small', 'Keeps finer detail.')),
    ),
    press(
      'Make the mini',
      async () => {
        const mini = { height: Number(now.height), base: now.base, resin: now.resin };
        // Beside it the large one would be printed too.
        if (!(await step('Making your mini…', { op: 'minify', id, ...mini, instead: true }))) return;
        closePanel();
        redrawNow();
        stage().fit();
        say('Your mini is ready to print. The figure is kept with it: Pose brings it back.');
      },
      'block primary',
    ),
  );
}

export const figure: Panel = {
  id: 'wsPoseBtn',
  label: 'Pose',
  title: 'Pose, shape and dress a figure, or make a mini of it',
  icon: 'pose',
  group: 'change',
  side: body,
};

/** The way there from a chosen figure. */
export function figureSettings(): Drawn {
  const [one] = chosen();
  if (!one.record.figure) return null;
  const open = (tab: typeof now.tab) => () => {
    now.tab = tab;
    openPanel(figure.id);
  };
  return el(
    'div.row',
    { key: 'figure' },
    press('Pose', open('pose'), 'small'),
    press('Body and face', open('body'), 'small'),
    press('Outfit', open('outfit'), 'small'),
  );
}
