import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Edit } from '../../../editor/core/contract.js';
import type { Part } from '../../core/parts.js';
import { sizeOf } from '../../core/geometry.js';
import { chosen, step } from '../actions.js';
import { visit } from '../library/browse.js';
import { adjust, endGesture, valueOf } from '../live.js';
import type { Panel } from '../panel.js';
import { closePanel, LIBRARY, openPanel, redraw, redrawNow, say, workshop } from '../state.js';
import { colorRow } from '../side/colors.js';
import { stage } from '../view/view.js';

type Figure = NonNullable<Part['record']['figure']>;

/**
 * Names of poses and other choices, where the engine's own name isn't clear enough. The others are shown as they are.
 */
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
const labelOf = (id: string) => WORDS[id] ?? id[0].toUpperCase() + id.slice(1).replaceAll('_', ' ');

const HANDS = ['auto', 'open', 'relaxed', 'fist', 'grip'] as const;
const FACES = ['neutral', 'smile', 'laugh', 'sad', 'angry', 'surprised', 'wink', 'sleepy'] as const;
const SKINS = ['#ffdcc2', '#f0c09a', '#dba27a', '#b97a50', '#8a5434', '#5c3622', '#8fc06b'];
const BASES = [
  { id: 'round', label: 'Round' },
  { id: 'square', label: 'Square' },
  { id: 'hex', label: 'Hexagon' },
  { id: 'none', label: 'None' },
] as const;
/** Usual heights of tabletop figures. */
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

const state = {
  tab: 'pose' as (typeof TABS)[number]['id'],
  height: '32' as (typeof HEIGHTS)[number]['id'],
  base: 'round' as (typeof BASES)[number]['id'],
  resin: false,
};

function set(changes: Partial<typeof state>): void {
  Object.assign(state, changes);
  redraw();
}

/** The selected figure, or the one that wears the selected part, or else the first one. */
function figureNow(): Part | undefined {
  const figures = workshop.editing?.parts.filter(({ record }) => record.figure) ?? [];
  const [selected] = chosen();
  return figures.find(({ id }) => id === selected?.id || id === selected?.record.on) ?? figures[0];
}

/** Offers to give an imported character joints, so that it can be posed. */
function offerJoints(): Drawn {
  const { parts } = workshop.editing!;
  const [candidate] = chosen().length ? chosen() : parts;
  const canGetJoints =
    candidate &&
    !candidate.record.figure &&
    !candidate.record.on &&
    ['mesh', 'design'].includes(candidate.record.kind);
  if (!canGetJoints || (!chosen().length && parts.length > 1)) return null;
  const [wide, deep, high] = sizeOf(candidate.record);
  // Skips shapes that can't be a character on two legs, such as boxes and balls.
  if (high < 0.8 * wide || high < 1.3 * deep || candidate.record.faces < 500) return null;
  return el(
    'section.stack.tight',
    { key: 'adopt' },
    el('h3', 'A character of your own'),
    el(
      'p.hint',
      `Does ${candidate.record.name} stand on two legs, its arms hanging or stretched out? Then it can learn to move.`,
    ),
    press(
      'Make it movable',
      () => step('Finding its joints…', { op: 'motion_rig', id: candidate.id }),
      'block',
    ),
  );
}

/** Offers to bring back the figure that a mini was made from. It can be posed and dressed again, even after saving. */
function offerFigureBack(): Drawn {
  const minis = workshop.editing!.parts.filter(({ record }) => record.instead_of);
  const mini = minis.find(({ id }) => id === chosen()[0]?.id) ?? minis[0];
  if (!mini) return null;
  // Copies and pieces of the mini come from the same figure, so they are replaced too.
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

const noFigure = () =>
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

function figureSide(): Drawn {
  const part = figureNow();
  if (!part) return offerFigureBack() ?? [offerJoints(), noFigure()];
  const figure = part.record.figure!;
  return [
    el(
      'section.figure-tabs',
      { key: 'tabs' },
      segments('What to change', TABS, state.tab, (tab) => set({ tab })),
    ),
    { pose: poseTab, body: bodyTab, outfit: outfitTab, mini: miniTab }[state.tab](part.id, figure),
    offerFigureBack(),
    offerJoints(),
  ];
}

/** Makes a change with a single click, as an undo step of its own. */
function changeOnce(name: string, value: string, op: Edit, text = 'Moving…'): void {
  endGesture();
  adjust(name, value, op, text);
  endGesture();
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
        labelOf(id),
      ),
    ),
  );
}

function poseTab(id: string, figure: Figure): Drawn {
  const pose = valueOf(`${id} pose`, figure.pose);
  const hands = valueOf(`${id} hands`, figure.hands);
  return el(
    'section.stack.tight',
    { key: 'pose' },
    choices('Pose', figure.poses, pose, (to) =>
      changeOnce(`${id} pose`, to, { op: 'pose', id, pose: to, sliders: resetSliders(figure) }),
    ),
    figure.outfits.length > 0 && [
      el('h3', 'Hands'),
      choices('Hands', HANDS, hands, (to) =>
        changeOnce(`${id} hands`, to, {
          op: 'pose',
          id,
          pose: 'current',
          hands: to as (typeof HANDS)[number],
        }),
      ),
    ],
    el('h3', 'A little more'),
    sliders(id, figure, 'pose'),
  );
}

/** Sets the pose's sliders back to 0, so that a new pose looks as it was designed. */
const resetSliders = ({ sliders: all }: Figure) =>
  Object.fromEntries(all.filter(({ group }) => group === 'pose').map(({ id }) => [id, 0]));

function sliders(id: string, figure: Figure, group: 'pose' | 'shape'): Drawn {
  return figure.sliders
    .filter((slider) => slider.group === group)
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
      // The slider's bar begins at 0, which is the original shape, and goes to either side.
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
            endGesture();
          },
          ondblclick: () => {
            to(0);
            endGesture();
          },
        }),
      );
    });
}

function bodyTab(id: string, figure: Figure): Drawn {
  const isImported = figure.body === 'own';
  const face = valueOf(`${id} face`, figure.face ?? '');
  return el(
    'section.stack.tight',
    { key: 'body' },
    el('h3', figure.outfits.length ? 'Skin' : 'Coat'),
    colorRow(
      'Skin',
      valueOf(`${id} skin`, figure.skin),
      (color) => changeOnce(`${id} skin`, color, { op: 'skin', id, color }, 'Coloring…'),
      7,
      SKINS,
    ),
    !isImported && [
      el('h3', 'Expression'),
      choices('Expression', FACES, face, (to) =>
        changeOnce(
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

function outfitTab(id: string, figure: Figure): Drawn {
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

function miniTab(id: string): Drawn {
  return el(
    'section.stack.tight',
    { key: 'mini' },
    el('p.hint', 'The figure with all it wears becomes one solid piece on a base, ready to print and paint.'),
    el('h3', 'Height'),
    segments('Height', HEIGHTS, state.height, (height) => set({ height })),
    el('h3', 'Base'),
    segments('Base', BASES, state.base, (base) => set({ base })),
    el(
      'label.check',
      el('input', { type: 'checkbox', checked: state.resin, onchange: () => set({ resin: !state.resin }) }),
      el('span', 'For a resin printer', el('small', 'Keeps finer detail.')),
    ),
    press(
      'Make the mini',
      async () => {
        const mini = { height: Number(state.height), base: state.base, resin: state.resin };
        // The mini takes the figure's place. Otherwise both would be printed.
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
  side: figureSide,
};

/** Buttons that open this panel, among the settings of a selected figure. */
export function figureSettings(): Drawn {
  const [selected] = chosen();
  if (!selected.record.figure) return null;
  const open = (tab: typeof state.tab) => () => {
    state.tab = tab;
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
