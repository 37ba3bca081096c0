import { Matrix4 } from 'three';
import { expect, test } from 'vitest';
import { placed, type Part } from '../core/parts.js';
import { box } from '../fixtures/box.js';
import { change } from './actions.js';
import type { Editing } from './editing.js';
import { workshop } from './state.js';

/** Tips these parts forward together. Returns how high the lowest point of each is then, by id. */
function lowestAfterTipping(...parts: Part[]): Record<string, number> {
  const lowest: Record<string, number> = {};
  const place: Editing['place'] = (moves) => {
    const moved = moves(parts);
    for (const part of parts) {
      const { matrix } = moved.find(({ id }) => id === part.id)!;
      // Adding 0 turns -0 into 0, which `toEqual` tells apart.
      lowest[part.id] = Math.round(placed(part, matrix).record.low[2]) + 0;
    }
    return true;
  };
  workshop.editing = { place } as unknown as typeof workshop.editing;
  change(
    parts.map(({ id }) => id),
    new Matrix4().makeRotationX(Math.PI / 2),
  );
  return lowest;
}

test('parts that stand on the plate still do after they were tipped over together', () => {
  const base = box('base', [0, 0, 0], [60, 20, 4]);
  const name = box('name', [10, 5, 4], [40, 10, 4]);
  const beside = box('beside', [80, 0, 0], [20, 50, 20]);
  expect(lowestAfterTipping(base, name, beside)).toEqual({ base: 0, name: 5, beside: 0 });
});

test('parts that would overlap if each was set down by itself are tipped over as one', () => {
  const [front, back] = [box('front', [0, 0, 0], [60, 20, 4]), box('back', [0, 40, 0], [60, 20, 4])];
  expect(lowestAfterTipping(front, back)).toEqual({ front: 0, back: 40 });
});

test('a lid that hovers above its jar is tipped over together with it', () => {
  const [jar, lid] = [box('jar', [0, 10, 0], [60, 20, 4]), box('lid', [0, 10, 30], [60, 20, 4])];
  expect(lowestAfterTipping(jar, lid)).toEqual({ jar: 0, lid: 0 });
});
