import { expect, test } from 'vitest';
import { positionAt, type ViewMotion } from './motion_preview.js';

const part = { i: 1, of: 2, out: [10, 0, 5] as const };

test.each<[ViewMotion, start: boolean, end: boolean]>([
  ['fly', false, true],
  ['bounce', false, true],
  ['drop', false, true],
  ['assemble', false, true],
  ['shatter', true, false],
  ['path', true, true],
])('%s begins and ends where it should', (motion, start, end) => {
  const far = (t: number) => Math.hypot(...positionAt(motion, t, part, 100).move);
  expect({ start: far(0) < 0.01, end: far(1) < 0.01 }).toEqual({ start, end });
  for (let t = 0; t <= 1; t += 0.05)
    expect(positionAt(motion, t, part, 100).move[2]).toBeGreaterThanOrEqual(0);
});
