import { expect, test, vi } from 'vitest';
import { box } from '../../fixtures/box.js';
import type { Editing } from '../editing.js';
import { placed, type Part } from '../../core/parts.js';
import { workshop } from '../state.js';
import { carryOut } from './work.js';

vi.mock('../view/view.js', () => ({ stage: () => ({ sees: () => true }) }));

test('the answer has the engine’s notes on this plan, and none from before', async () => {
  const note = 'Where a cut is too narrow for pegs or magnets, its faces are flat.';
  const notes = [[note], []];
  workshop.editing = {
    parts: [],
    chosen: [],
    apply: async () => ({ ok: true, notes: notes.shift() }),
  } as unknown as Editing;
  const supports = { op: 'supports', on: true } as const;
  expect(await carryOut([supports], () => {})).toEqual({ ok: true, text: note });
  expect(await carryOut([supports], () => {})).toEqual({ ok: true, text: undefined });
});

test.each([
  ['mesh', 'on the plate', 0, 0],
  ['mesh', 'in the air', 50, 40],
  ['hole', 'on the plate', 0, -10],
])(
  'a %s %s is tipped over around its middle, and only a hole may reach below the plate',
  async (kind, _, z, low) => {
    const place = vi.fn<Editing['place']>();
    const surface = { places: Float32Array.of(-10, -15, 0, 10, 15, 0, 0, 0, 10) };
    const matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, z, 0, 0, 0, 1];
    const record = { id: 'a', kind };
    const tag = placed({ id: 'a', record, surface } as unknown as Part, matrix);
    workshop.editing = { parts: [tag], chosen: [], place, idle: async () => {} } as unknown as Editing;
    await carryOut([{ op: 'rotate', part: 'a', axis: 'X', deg: 90 }], () => {});
    expect(placed(tag, place.mock.calls[0]![0]([tag])[0]!.matrix).record.low[2]).toBeCloseTo(low);
  },
);

test('each step of a plan starts from the result of the one before', async () => {
  const cube = (id: string, z: number) => box(id, [0, 0, z], [10, 10, 10]);
  const editing = {
    parts: [cube('base', 0), cube('name', 10)],
    chosen: [],
    place() {},
    idle: async () => {},
  };
  editing.idle = async () => void (editing.parts = [cube('base', 0), cube('name', 20)]);
  workshop.editing = editing as unknown as Editing;
  const plan = [
    { op: 'scale', part: 'base', percent: 200 } as const,
    { op: 'measure', part: 'all' } as const,
  ];
  expect((await carryOut(plan, () => {})).text).toContain('30 mm tall');
});
