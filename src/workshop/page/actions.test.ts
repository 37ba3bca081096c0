import { Matrix4 } from 'three';
import { expect, test } from 'vitest';
import { placed, type Part } from '../core/parts.js';
import { box } from '../fixtures/box.js';
import { change } from './actions.js';
import type { Editing } from './editing.js';
import { workshop } from './state.js';

/** Heights of their feet after they were tipped to the front together. */
function tipped(...parts: Part[]): number[] {
  let feet: number[] = [];
  const place: Editing['place'] = (moves) => {
    const there = moves(parts);
    feet = parts.map((part) => {
      const { low } = placed(part, there.find(({ id }) => id === part.id)!.matrix).record;
      return Math.round(low[2]) + 0;
    });
    return true;
  };
  workshop.editing = { place } as unknown as typeof workshop.editing;
  change(
    parts.map(({ id }) => id),
    new Matrix4().makeRotationX(Math.PI / 2),
  );
  return feet;
}

test('all that stands on the plate still does when it is tipped together, each thing with what is on it', () => {
  const base = box('base', [0, 0, 0], [60, 20, 4]);
  const name = box('name', [10, 5, 4], [40, 10, 4]);
  const beside = box('beside', [80, 0, 0], [20, 50, 20]);
  expect(tipped(base, name, beside)).toEqual([0, 5, 0]);
  // One behind the other they would end up in each other.
  expect(tipped(base, box('behind', [0, 40, 0], [60, 20, 4]))).toEqual([0, 40]);
  // A lid that hovers above its jar keeps its distance.
  const [jar, lid] = [box('jar', [0, 10, 0], [60, 20, 4]), box('lid', [0, 10, 30], [60, 20, 4])];
  expect(tipped(jar, lid)).toEqual([0, 0]);
});
