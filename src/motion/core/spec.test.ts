import { expect, test } from 'vitest';
import { cleanGame, cleanSpec } from './spec.js';

const two = [{ pose: 'wave' }, { pose: 'sit' }];

test.each<[object]>([
  [{ kind: 'Pose' }],
  [{ kind: 'pose', part: 'a', keys: two.slice(1) }],
  [{ kind: 'pose', part: 'a', keys: Array(9).fill(two[0]) }],
  [{ kind: 'pose', part: 'a', keys: [...two, { pose: 'dab' }] }],
  [{ kind: 'pose', keys: two }],
  [{ kind: 'clip', part: 'a b' }],
])('%j is refused', (request) => {
  expect(cleanSpec(request)).toBeNull();
});

test('values are limited to their range, and unknown ones are left out', () => {
  const sliders = { head_turn: 90, wink: 5, stride: '10' };
  expect(cleanSpec({ kind: 'pose', part: 'a', keys: [{ pose: 'wave', sliders }, two[1]] })).toMatchObject({
    keys: [{ sliders: { head_turn: 60 }, hold: 0.5, move: 1, ease: 'smooth' }, { sliders: {} }],
  });
  expect(
    cleanSpec({ kind: 'logo', seconds: 30, pieces: 6.6, run: 'rm', studio: { fps: 25, look: 'toString' } }),
  ).toEqual({
    kind: 'logo',
    seconds: 12,
    motion: 'fly',
    from: 'left',
    path: 'circle',
    pieces: 7,
    ids: [],
    studio: {
      look: 'studio',
      camera: 'three_quarter',
      move: 'still',
      quality: 'quick',
      size: '720p',
      fps: 24,
      transparent: false,
    },
  });
  expect(cleanGame({ levels: ['light', 'full', 'huge'], tex: 4096 })).toMatchObject({
    levels: ['full', 'light'],
    tex: 1024,
    normal: true,
  });
});
