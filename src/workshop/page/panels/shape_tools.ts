import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Edit } from '../../../editor/core/contract.js';
import { chosen, chosenIds, cutHoles, step, uncutHoles } from '../actions.js';
import type { Panel } from '../panel.js';
import { redraw } from '../state.js';
import { numberField } from '../side/number.js';

const AXES = [
  { id: 'x', label: 'Sideways' },
  { id: 'y', label: 'Front to back' },
  { id: 'z', label: 'Upright' },
] as const;
const DEFORMS = [
  { id: 'bend', label: 'Bend', unit: '°', by: 5, first: 45, min: -350, max: 350 },
  { id: 'twist', label: 'Twist', unit: '°', by: 15, first: 90, min: -3600, max: 3600 },
  { id: 'taper', label: 'Taper', unit: '%', by: 10, first: 60, min: 2, max: 2000 },
  { id: 'stretch', label: 'Stretch', unit: '%', by: 10, first: 130, min: 5, max: 2000 },
] as const;
const REPEATS = [
  { id: 'line', label: 'Row' },
  { id: 'grid', label: 'Grid' },
  { id: 'circle', label: 'Circle' },
] as const;
const BLOCKS = [
  { id: 'box', label: 'Box' },
  { id: 'cylinder', label: 'Cylinder' },
  { id: 'sphere', label: 'Sphere' },
  { id: 'cone', label: 'Cone' },
  { id: 'wedge', label: 'Wedge' },
] as const;

const state = {
  deform: 'bend' as (typeof DEFORMS)[number]['id'],
  axis: 'z' as 'x' | 'y' | 'z',
  amount: 45,
  repeat: 'line' as (typeof REPEATS)[number]['id'],
  along: 'x' as 'x' | 'y' | 'z',
  count: 3,
  rows: 3,
  gap: 2,
  block: 'cylinder' as (typeof BLOCKS)[number]['id'],
  size: [10, 10, 30] as [number, number, number],
  scatter: 12,
};

function set(changes: Partial<typeof state>): void {
  Object.assign(state, changes);
  redraw();
}

/** A button that makes the change, or a hint on what to select first. */
const actionButton = (
  label: string,
  text: string,
  ops: () => Edit,
  enough = chosen().length > 0,
  why = 'Select a part first.',
) => (enough ? press(label, () => step(text, ops()), 'block') : el('p.hint', why));

function bendSection(): Drawn {
  const kind = DEFORMS.find(({ id }) => id === state.deform)!;
  return el(
    'section.stack.tight',
    el('h3', 'Bend and twist'),
    segments('What', DEFORMS, state.deform, (deform) =>
      set({ deform, amount: DEFORMS.find(({ id }) => id === deform)!.first }),
    ),
    segments('Along', AXES, state.axis, (axis) => set({ axis })),
    numberField({
      id: 'amount',
      label: 'How much',
      unit: kind.unit,
      step: kind.by,
      min: kind.min,
      max: kind.max,
      value: state.amount,
      onchange: (amount) => set({ amount }),
    }),
    actionButton(`${kind.label} it`, 'Changing the shape…', () => ({
      op: 'deform',
      ids: chosenIds(),
      kind: state.deform,
      axis: state.axis,
      amount: kind.unit === '%' ? state.amount / 100 : state.amount,
    })),
  );
}

function repeatSection(): Drawn {
  const circle = state.repeat === 'circle';
  return el(
    'section.stack.tight',
    el('h3', 'Repeat'),
    segments('How', REPEATS, state.repeat, (repeat) =>
      set({ repeat, along: repeat === 'circle' ? 'z' : 'x' }),
    ),
    !circle && segments('Along', AXES, state.along, (along) => set({ along })),
    el(
      'div.measures',
      numberField({
        id: 'count',
        label: 'Copies',
        unit: '',
        value: state.count,
        min: 2,
        max: 200,
        onchange: (count) => set({ count: Math.round(count) }),
      }),
      state.repeat === 'grid' &&
        numberField({
          id: 'rows',
          label: 'Rows',
          unit: '',
          value: state.rows,
          min: 1,
          max: 50,
          onchange: (rows) => set({ rows: Math.round(rows) }),
        }),
      !circle && numberField({ id: 'gap', label: 'Gap', value: state.gap, onchange: (gap) => set({ gap }) }),
    ),
    actionButton('Repeat it', 'Making copies…', () => ({
      op: 'repeat',
      ids: chosenIds(),
      kind: state.repeat,
      axis: state.along,
      count: state.count,
      ...(circle ? {} : { step: state.gap }),
      ...(state.repeat === 'grid' && { rows: state.rows }),
    })),
  );
}

function scatterSection(): Drawn {
  const two = chosen().length === 2;
  const [small, large] = [...chosen()].sort((a, b) => volumeOf(a) - volumeOf(b));
  return el(
    'section.stack.tight',
    el('h3', 'Scatter'),
    el(
      'p.hint',
      two
        ? `Copies of ${small.record.name} all over ${large.record.name}.`
        : 'Copies of one part all over another.',
    ),
    numberField({
      id: 'scatter',
      label: 'Copies',
      unit: '',
      value: state.scatter,
      min: 1,
      max: 400,
      onchange: (n) => set({ scatter: Math.round(n) }),
    }),
    actionButton(
      'Scatter them',
      'Scattering…',
      () => ({ op: 'scatter', id: small.id, on: large.id, count: state.scatter }),
      two,
      'Select two parts: the small one is scattered over the large one.',
    ),
  );
}

const volumeOf = ({ record: { low, high } }: ReturnType<typeof chosen>[number]) =>
  (high[0] - low[0]) * (high[1] - low[1]) * (high[2] - low[2]);

function holesSection(): Drawn {
  const block = (hole: boolean) => (): unknown =>
    step(hole ? 'Adding a hole…' : 'Adding it…', { op: 'block', shape: state.block, size: state.size, hole });
  return el(
    'section.stack.tight',
    el('h3', 'Blocks and holes'),
    segments('Shape', BLOCKS, state.block, (shape) => set({ block: shape })),
    el(
      'div.measures',
      ['Width', 'Depth', 'Height'].map((label, i) =>
        numberField({
          id: `block ${label}`,
          label,
          value: state.size[i],
          min: 0.2,
          max: 2000,
          onchange: (to) =>
            set({ size: state.size.map((v, k) => (k === i ? to : v)) as [number, number, number] }),
        }),
      ),
    ),
    el('div.row', press('Add a block', block(false), 'small'), press('Add a hole', block(true), 'small')),
    el('p.hint', 'Move a hole into a part, then cut it out.'),
    uncutHoles() && press('Cut all holes', () => cutHoles(), 'block primary'),
  );
}

export const shapeTools: Panel = {
  id: 'wsShapeBtn',
  label: 'Shape tools',
  title: 'Bend, twist, repeat, scatter, holes',
  icon: 'shapes',
  group: 'change',
  side: () => [bendSection(), repeatSection(), holesSection(), scatterSection()],
};
