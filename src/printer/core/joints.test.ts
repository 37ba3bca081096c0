import { expect, test } from 'vitest';
import { hasJoints } from './joints.js';

type Vec = [number, number, number];
const CORNERS = [
  0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4, 2, 6, 7, 2, 7, 3, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5,
];
const box = (low: Vec, size: Vec) =>
  CORNERS.flatMap((corner) => low.map((at, axis) => at + ((corner >> axis) & 1) * size[axis]!));

test.each<[string, number[][], boolean]>([
  ['links with a hair between them', [box([0, 0, 0], [20, 10, 8]), box([20.4, 0, 0], [20, 10, 8])], true],
  ['two things side by side', [box([0, 0, 0], [20, 10, 8]), box([25, 0, 0], [20, 10, 8])], false],
  ['a body with an arm', [box([0, 0, 0], [10, 10, 40]), box([9, 0, 30], [30, 8, 8])], false],
])('%s', (_what, boxes, jointed) => {
  expect(hasJoints(new Float32Array(boxes.flat()))).toBe(jointed);
});
