import { expect, test, vi } from 'vitest';
import { box } from '../../fixtures/box.js';
import { workshop } from '../state.js';
import { openRound } from './round.js';

test('a part that is no longer selected when the engine is ready gets no rounded edges', async () => {
  const part = box('a', [0, 0, 0], [1, 1, 1]);
  const preview = vi.fn();
  const editing = {
    parts: [part],
    selected: [part],
    async idle() {
      editing.selected = [];
      return true;
    },
    preview,
  };
  workshop.editing = editing as unknown as typeof workshop.editing;
  openRound();
  await workshop.applyPreview!();
  expect(preview).not.toHaveBeenCalled();
});
