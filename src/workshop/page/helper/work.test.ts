import { expect, test, vi } from 'vitest';
import type { Editing } from '../editing.js';
import { shop } from '../shop.js';
import { carryOut } from './work.js';

vi.mock('../view/view.js', () => ({ stage: () => ({ sees: () => true }) }));

test('what the engine notes on a step is the answer, and nothing that was said before', async () => {
  const note = 'Where a cut is too narrow for pegs or magnets, its faces are flat.';
  const notes = [[note], []];
  shop.editing = {
    parts: [],
    chosen: [],
    apply: async () => ({ ok: true, notes: notes.shift() }),
  } as unknown as Editing;
  const supports = { op: 'supports', on: true } as const;
  expect(await carryOut([supports], () => {})).toEqual({ ok: true, text: note });
  expect(await carryOut([supports], () => {})).toEqual({ ok: true, text: undefined });
});
