import { expect, test } from 'vitest';
import type { Edit, ScenePart } from '../../../editor/core/contract.js';
import type { Part } from '../../core/parts.js';
import { box } from '../../fixtures/box.js';
import { workshop } from '../state.js';
import { atWork, workOn } from './one_part.js';
import { paintMode } from './paint.js';

/** Chooses a part whose faces the page knows; answers what the engine is asked for. */
function choose(more: Partial<ScenePart>): Edit['op'][] {
  const part = box('a', [0, 0, 0], [1, 1, 1], more);
  const faces = {} as Part['surface']['faces'];
  const selected = [{ ...part, surface: { ...part.surface, faces } }];
  const done: Edit['op'][] = [];
  const apply = async ([{ op }]: Edit[]) => ({ ok: done.push(op) < 0 });
  workshop.editing = { parts: selected, selected, choose() {}, apply } as unknown as typeof workshop.editing;
  return done;
}

test('a part that was undone to before its changes were made final isn’t painted before they are again', async () => {
  const done = choose({ mods: [{ id: 'm', kind: 'bevel', on: true, settings: {} }] });
  expect(atWork()).toBeUndefined();
  await workOn('a');
  expect(done).toEqual(['tomesh']);
});

test('what was sculpted on a lighter level is painted with all its detail, also after an undo', async () => {
  const done = choose({ levels: { count: 2, now: 0 } });
  workshop.mode = 'sculpt';
  expect(atWork()).toBeDefined();
  await paintMode.enter!();
  expect(done).toEqual(['sculpt_levels']);
  workshop.mode = 'paint';
  expect(atWork()).toBeUndefined();
});
