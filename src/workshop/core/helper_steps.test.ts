import { expect, test } from 'vitest';
import { validate, type PlanStep } from '../../helper/core/plan_rules.js';
import { box } from '../fixtures/box.js';
import { actionFor, wordsFor } from './helper_steps.js';

/** A tower on a wide foot, and something beside it. */
const parts = [
  box('foot', [0, 0, 0], [40, 30, 10]),
  box('tower', [15, 10, 10], [10, 10, 50]),
  box('cube', [80, 0, 0], [20, 20, 20]),
];
const context = {
  ids: parts.map(({ id }) => id),
  settings: {
    cube: [
      { key: 'name', label: 'Name', now: 'Ben', max: 12 },
      { key: 'thick', label: 'Thickness', now: 3, min: 2, max: 8, unit: 'mm' },
    ],
  },
};
function step(raw: object): PlanStep {
  const plan = validate({ steps: [raw] }, context);
  if (!plan.ok) throw new Error(plan.say);
  return plan.steps[0];
}
const deed = (raw: object, chosen: string[] = []) => actionFor(step(raw), parts, chosen);

test.each<[string, object, object]>([
  [
    'Cut the model 5 mm from the top, joined with pegs',
    { op: 'cut', how: 'at', from: 'top', at: 5, conn: 'pegs' },
    {
      ops: [{ op: 'cut', ids: ['foot', 'tower', 'cube'], at: [50, 15, 55], normal: [0, 0, 1], join: 'pegs' }],
    },
  ],
  [
    'Cut cube in half',
    { op: 'cut', part: 'cube', axis: 'X' },
    { ops: [{ op: 'cut', ids: ['cube'], at: [90, 10, 10], normal: [1, 0, 0] }] },
  ],
  [
    'Add a pocket for a 6 × 2 mm magnet on the top of tower',
    { op: 'hole', where: 'top', part: 'tower' },
    { ops: [{ op: 'joint', id: 'tower', kind: 'magnet', at: [20, 15, 60], normal: [0, 0, 1] }] },
  ],
  [
    'Make a round hole, 5 mm wide, right through, from the top',
    { op: 'hole_block', size: 5, part: 'cube' },
    { block: { shape: 'cylinder', size: [5, 5, 22], at: [90, 10, -1] } },
  ],
  [
    'Make cube 50.8 mm tall',
    { op: 'scale', dim: 'height', size: { value: 2, unit: 'in' }, part: 'cube' },
    { ids: ['cube'], about: [90, 10, 0], size: [2.54, 2.54, 2.54] },
  ],
  [
    'Make cube 40 mm wide, and leave the other sides',
    { op: 'scale', dim: 'width', size: 40, only: true, part: 'cube' },
    { size: [2, 1, 1] },
  ],
  [
    'Change cube. Name: Anna, Thickness: 4 mm',
    { op: 'set', part: 'cube', settings: { name: 'Anna', thick: 4 } },
    { ops: [{ op: 'cad_rebuild', id: 'cube', values: { name: 'Anna', thick: 4 } }] },
  ],
  ['Measure the model', { op: 'measure' }, { text: 'It is 100 mm wide, 30 mm deep and 60 mm tall.' }],
])('%s', (words, raw, expected) => {
  expect(wordsFor(step(raw), (id) => id)).toBe(words);
  expect(deed(raw)).toMatchObject(expected);
});

test('a flat part is not scaled to give it a height', () => {
  const taller = step({ op: 'scale', dim: 'height', size: 10, part: 'cube' });
  expect(actionFor(taller, [box('cube', [0, 0, 0], [20, 20, 0])], [])).toMatchObject({ size: [1, 1, 1] });
});

test('a step for the selected part fails if nothing is selected', () => {
  const turn = { op: 'rotate', degrees: 90, part: 'selected' };
  expect(deed(turn)).toEqual({ do: 'fail', text: 'Select a part first.' });
  expect(deed(turn, ['cube'])).toMatchObject({ ids: ['cube'], turn: { axis: 'z', degrees: 90 } });
});

test('holes that are not cut yet are resized with the whole model, but do not count for its size', () => {
  const hole = box('hole', [85, 5, -5], [10, 10, 90], { kind: 'hole' });
  for (const part of ['all', 'selected']) {
    const taller = step({ op: 'scale', dim: 'height', size: 120, part });
    const ids = ['foot', 'tower', 'cube', 'hole'];
    expect(actionFor(taller, [...parts, hole], ids), part).toMatchObject({ ids, size: [2, 2, 2] });
  }
});

test.each([
  [{ thick: 20 }, 'The thickness has to be between 2 and 8.'],
  [{ name: 'Anna-Magdalena' }, 'The name takes up to 12 characters.'],
  [{ constructor: 1 }, "That part doesn't have such a setting."],
  [{}, 'Which setting should change?'],
])('settings %j are refused', (settings, say) => {
  expect(() => step({ op: 'set', part: 'cube', settings })).toThrow(say);
});
