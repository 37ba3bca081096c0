import { expect, test } from 'vitest';
import type { Edit, ScenePart } from '../../../editor/core/contract.js';
import type { Part } from '../../core/parts.js';
import { box } from '../../fixtures/box.js';
import { workshop } from '../state.js';
import { currentPart, workOn } from './one_part.js';
import { paintMode } from './paint.js';

/** Selects a part whose faces the page has loaded. Returns the edits that the engine gets. */
function choose(more: Partial<ScenePart>): Edit['op'][] {
  const part = box('a', [0, 0, 0], [1, 1, 1], more);
  const faces = {} as Part['surface']['faces'];
  const selected = [{ ...part, surface: { ...part.surface, faces } }];
  const done: Edit['op'][] = [];
  const apply = async ([{ op }]: Edit[]) => ({ ok: done.push(op) < 0 });
  workshop.editing = { parts: selected, selected, choose() {}, apply } as unknown as typeof workshop.editing;
  return done;
}

test('after an undo of "Make final", the part’s modifiers are made final again before it can be painted', async () => {
  const done = choose({ mods: [{ id: 'm', kind: 'bevel', on: true, settings: {} }] });
  expect(currentPart()).toBeUndefined();
  await workOn('a');
  expect(done).toEqual(['tomesh']);
});

test('a part that was sculpted on a coarser level is painted on its finest one, even after an undo', async () => {
  const done = choose({ levels: { count: 2, now: 0 } });
  workshop.mode = 'sculpt';
  expect(currentPart()).toBeDefined();
  await paintMode.enter!();
  expect(done).toEqual(['sculpt_levels']);
  workshop.mode = 'paint';
  expect(currentPart()).toBeUndefined();
});
