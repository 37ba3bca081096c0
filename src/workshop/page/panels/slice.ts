import { Vector3 } from 'three';
import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import { fieldOf } from '../../../base/page/kit/form.js';
import type { Vec } from '../../../editor/core/contract.js';
import { OTHER } from '../../../printer/core/tables.js';
import type { Part } from '../../core/parts.js';
import { sizeOf, boundsOfAll, type Box } from '../../core/geometry.js';
import { fitOn } from '../../core/fit.js';
import { sectionOf, printedObjects, type Plane, type Section } from '../../core/section.js';
import { typicalChange } from '../../../office/core/typical_cost.js';
import { step } from '../actions.js';
import { slider } from '../frame/tool_button.js';
import type { Panel } from '../panel.js';
import { kitsTooLarge, howMuchTooLarge, splitToFit } from '../print/fitting.js';
import {
  choices,
  pickPrinterOption,
  plateSizeFields,
  ownPrinter,
  pickPrinter,
  printerModels,
} from '../print/preset.js';
import { redraw, say, workshop } from '../state.js';
import { numberField } from '../side/number.js';
import { CutPlane, type PieceLabel } from '../view/cut_plane.js';
import type { Drag, Point } from '../view/pointer_input.js';
import { stage } from '../view/view.js';

const WAYS = [
  { id: 'click', label: 'Click where' },
  { id: 'line', label: 'Draw a line' },
  { id: 'exact', label: 'Exact' },
] as const;
const DIRECTIONS = [
  {
    id: 'z',
    label: 'Flat',
    title: 'A flat cut, like taking the top off',
    names: ['Bottom piece', 'Top piece'],
  },
  {
    id: 'x',
    label: 'Side to side',
    title: 'An upright cut: a left piece and a right piece',
    names: ['Left piece', 'Right piece'],
  },
  {
    id: 'y',
    label: 'Front to back',
    title: 'An upright cut: a front piece and a back piece',
    names: ['Front piece', 'Back piece'],
  },
] as const;
const JOINS = [
  { id: 'pegs', label: 'Pegs and holes' },
  { id: 'magnets', label: 'Magnet holes (6 × 2 mm magnets)' },
  { id: 'flat', label: 'Nothing: flat faces for glue' },
] as const;

const state = {
  way: 'exact' as (typeof WAYS)[number]['id'],
  axis: 'z' as 'x' | 'y' | 'z',
  /** Percent of the model's length along the axis. */
  where: 50,
  join: 'pegs' as (typeof JOINS)[number]['id'],
  /** A plane that was drawn or clicked. It is used instead of `where`. */
  drawn: null as Plane | null,
  apart: 0,
};

const bed = () => ownPrinter().bed;

let cutPlane: CutPlane | null = null;

const axisNumber = (axis: 'x' | 'y' | 'z') => 'xyz'.indexOf(axis) as 0 | 1 | 2;

function set(changes: Partial<typeof state>): void {
  Object.assign(state, changes);
  stage().explode(state.apart / 100);
  redraw();
}

/** The objects that can be cut, and their bounds. */
function cuttable(): { found: Part[][]; box: Box | null } {
  const objects = printedObjects(workshop.editing?.parts ?? []);
  return { found: objects, box: boundsOfAll(objects.flat().map(({ record }) => record)) };
}

function planeNow(box: Box): Plane | null {
  if (state.drawn) return state.drawn;
  if (state.way !== 'exact') return null;
  const i = axisNumber(state.axis);
  const at = [0, 1, 2].map((k) => (box.low[k] + box.high[k]) / 2);
  at[i] = box.low[i] + (state.where / 100) * (box.high[i] - box.low[i]);
  return { at: at as unknown as Vec, normal: [0, 1, 2].map((k) => (k === i ? 1 : 0)) as unknown as Vec };
}

/** The last section. It is only computed again for another plane or model, because that goes through all triangles. */
let lastSection: { parts: unknown; key: string; section: Section } | null = null;
function section(plane: Plane, found: Part[][]): Section {
  const key = String([...plane.at, ...plane.normal]);
  const parts = workshop.editing?.parts;
  if (lastSection?.key !== key || lastSection.parts !== parts)
    lastSection = { parts, key, section: sectionOf(found.flat(), plane) };
  return lastSection.section;
}

/** Shows the cut in the view as it is set in the panel. */
function showCut(plane: Plane | null, box: Box | null, found: Part[][]): void {
  if (!plane || !box || state.apart > 0 || workshop.editing?.busy) {
    cutPlane?.show(null);
    return;
  }
  const cut = section(plane, found);
  const i = plane.normal.findIndex((v) => v === 1) as 0 | 1 | 2;
  const names = DIRECTIONS.find(({ id }) => id === 'xyz'[i])?.names;
  const label = (side: Box | null, name: string): PieceLabel => {
    if (!side || i < 0) return { name, size: '', fits: true };
    const fits = !fitOn(bed(), [side]).over;
    return { name, size: `${Math.round(sizeOf(side)[i])} mm, ${fits ? 'fits' : 'too big'}`, fits };
  };
  cutPlane?.show({
    plane,
    section: cut,
    box,
    ...(names &&
      i >= 0 && {
        along: { axis: i as 0 | 1 | 2, labels: [label(cut.low, names[0]), label(cut.high, names[1])] },
      }),
  });
}

async function cutHere(): Promise<void> {
  const { box } = cuttable();
  const plane = box && planeNow(box);
  if (!plane) return say('Click the model where you want to cut it.', true);
  if (await step('Cutting…', { op: 'cut', ...plane, join: state.join }))
    // Moves the pieces a little apart, so that the owner sees the cut and its pegs.
    set({ apart: 40, drawn: null });
}

async function split(): Promise<void> {
  if (await splitToFit(state.join)) set({ apart: 40, drawn: null });
}

function designersPrice(): string {
  const { office } = workshop;
  return typicalChange(office.S.settings, office.provOf(office.designerId()));
}

function askDesigner(): void {
  const blend = workshop.item?.model?.blend;
  if (!blend) return;
  if (workshop.item?.draft || workshop.editing?.unsaved)
    return say('Save your changes first: your 3D designer works on the saved model.', true);
  window.dispatchEvent(new CustomEvent('plm-split-ai', { detail: { blend } }));
}

function cutSection(box: Box): Drawn {
  const i = axisNumber(state.axis);
  const length = box.high[i] - box.low[i];
  const hint = {
    click: 'Click the model where you want to cut it.',
    line: state.drawn
      ? 'Turn the view to look at it. Click "Draw a line" again for another one.'
      : 'Draw a line across the model.',
    exact: '',
  }[state.way];
  return el(
    'section.stack.tight',
    { key: 'cut' },
    el('h3', 'Cut'),
    segments('How', WAYS, state.way, (way) => set({ way, drawn: null, apart: 0 })),
    state.way !== 'line' &&
      segments('Direction', DIRECTIONS, state.axis, (axis) =>
        set({ axis, drawn: null, where: 50, apart: 0 }),
      ),
    hint && el('p.hint', hint),
    state.way === 'exact' &&
      el(
        'div.where',
        slider({
          label: 'Where',
          min: 1,
          max: 99,
          step: 0.1,
          value: state.where,
          unit: '',
          oninput: (where) => set({ where, apart: 0 }),
        }),
        numberField({
          id: 'where mm',
          label: 'Where, in millimeters',
          value: (state.where / 100) * length,
          min: length / 100,
          max: length * 0.99,
          onchange: (mm) => set({ where: (100 * mm) / length, apart: 0 }),
        }),
      ),
    fieldOf(
      'Join the pieces with',
      el(
        'select.input#wsJoin',
        {
          value: state.join,
          onchange: (event) => set({ join: (event.target as HTMLSelectElement).value as never }),
        },
        JOINS.map(({ id, label }) => el('option', { value: id }, label)),
      ),
    ),
    press('Cut here', cutHere, 'block primary', { id: 'wsCut' }),
  );
}

function fitSection(found: Part[][]): Drawn {
  const over = howMuchTooLarge(found);
  const kit = !over && kitsTooLarge(found).length > 0;
  return el(
    'section.stack.tight',
    { key: 'fit' },
    el('h3', 'Fit my printer'),
    el(
      'select.input#wsPrinter',
      {
        'aria-label': 'Your printer',
        value: choices.preset.printer,
        onchange: (event) => pickPrinter((event.target as HTMLSelectElement).value),
      },
      !choices.preset.printer && pickPrinterOption(),
      printerModels().map(({ id, name, bed: size }) =>
        el('option', { key: id, value: id }, id === OTHER ? name : `${name} (${size.join(' × ')} mm)`),
      ),
    ),
    plateSizeFields(),
    el(
      'p#wsFitLine',
      { role: 'status' },
      over
        ? [el('b.too-big', `${over}.`), ' "Split to fit" makes pieces that do fit.']
        : kit
          ? [
              el('b.too-big', 'Its pieces fit, but not all at once.'),
              ' "Split to fit" makes each a part of its own, to print one after the other.',
            ]
          : el('b.fits', found.length > 1 ? 'Every piece fits.' : 'It fits.'),
    ),
    press('Split to fit', split, 'block', { id: 'wsSplit', disabled: !over && !kit }),
  );
}

export const slice: Panel = {
  id: 'wsSliceBtn',
  label: 'Cut',
  heading: 'Cut and fit',
  title: 'Cut into printable parts',
  icon: 'slice',
  group: 'change',
  opened() {
    cutPlane ??= new CutPlane(stage(), (mm) => {
      const { box } = cuttable();
      if (!box) return;
      if (state.drawn) {
        const { at, normal } = state.drawn;
        set({ drawn: { normal, at: at.map((v, i) => v + mm * normal[i]) as unknown as Vec } });
        return;
      }
      const i = axisNumber(state.axis);
      const percent = state.where + (100 * mm) / (box.high[i] - box.low[i]);
      set({ where: Math.min(99, Math.max(1, percent)) });
    });
    Object.assign(state, { drawn: null, apart: 0 });
  },
  closed() {
    cutPlane?.show(null);
    stage().explode(0);
  },
  side() {
    const { found: objects, box } = cuttable();
    showCut(box && planeNow(box), box, objects);
    if (!box) return el('section', el('p.hint', 'Put something on the plate first.'));
    return [
      el(
        'section.apart',
        { key: 'apart' },
        slider({
          label: 'Exploded view',
          min: 0,
          max: 100,
          value: state.apart,
          unit: '',
          oninput: (apart) => set({ apart }),
        }),
        el(
          'p.hint',
          'Slides the parts apart so you can see how it goes together. Just a view: nothing is changed.',
        ),
      ),
      cutSection(box),
      fitSection(objects),
      el(
        'section.stack.tight',
        { key: 'designer' },
        el('h3', 'Split into parts'),
        el(
          'p.hint',
          `Your 3D designer cuts it where it naturally comes apart (head, body, base) and adds pegs. Uses your AI key, ${designersPrice()}.`,
        ),
        press('Ask the 3D designer', askDesigner, 'block', { id: 'wsSplitAi' }),
      ),
      el(
        'p.hint.keys',
        { key: 'undo' },
        'Cuts can be undone. Save as new version also saves every piece as its own STL.',
      ),
    ];
  },
  pointer: {
    hover(point) {
      const hit =
        state.way === 'click' && state.apart === 0 && point && stage().hit(point.x, point.y, undefined, true);
      stage().canvas.style.cursor = state.way === 'line' || hit ? 'crosshair' : '';
    },
    click(point) {
      if (state.way !== 'click') return;
      if (state.apart > 0) set({ apart: 0 });
      const hit = stage().hit(point.x, point.y);
      if (!hit) return;
      const i = axisNumber(state.axis);
      set({
        drawn: { at: hit.at.toArray(), normal: [0, 1, 2].map((k) => (k === i ? 1 : 0)) as unknown as Vec },
      });
    },
    press(from): Drag | null {
      if (state.way !== 'line' || state.drawn) return null;
      return {
        move(to) {
          const drawn = planeFromLine(from, to);
          if (drawn) set({ drawn, apart: 0 });
        },
        end() {},
        cancel: () => set({ drawn: null }),
      };
    },
  },
};

/** The plane that results from drawing a line across the view. It runs straight away from the camera. */
function planeFromLine(from: Point, to: Point): Plane | null {
  if (Math.hypot(to.x - from.x, to.y - from.y) < 12) return null;
  const [a, b] = [from, to].map(({ x, y }) => stage().ray(x, y).ray);
  const normal = a.direction.clone().cross(b.direction).normalize();
  if (normal.z < -0.01 || (Math.abs(normal.z) <= 0.01 && normal.x + normal.y < 0)) normal.negate();
  const { box } = cuttable();
  const middle = new Vector3(...box!.low).add(new Vector3(...box!.high)).multiplyScalar(0.5);
  const off = middle.clone().sub(a.origin).dot(normal);
  return { at: middle.addScaledVector(normal, -off).toArray(), normal: normal.toArray() };
}
