import { expect, test } from 'vitest';
import { besideRing, ringAround } from './place.js';
import type { Seen } from './see.js';
import { follow, type GuideRun, type Step } from './steps.js';

const run = (step: Step, more: Partial<GuideRun> = {}): GuideRun => ({
  step,
  printer: '',
  plate: [220, 220, 250],
  changed: false,
  entered: false,
  opened: '',
  kept: false,
  lost: false,
  since: 0,
  busySince: 0,
  before: { editing: false, parts: 0 },
  ...more,
});
const screen: Seen = {
  workshop: true,
  editing: false,
  busy: false,
  library: false,
  keychain: false,
  parts: 0,
  empty: false,
  settings: false,
  textField: false,
  slicers: false,
  noSlicer: false,
  slicerButton: '',
  back: '',
};

test.each<[string, Step, Partial<Seen>, Partial<GuideRun>, Step]>([
  ['the Library was opened by hand', 'library', { library: true }, {}, 'design'],
  ['a design was picked on the first page', 'library', { editing: true, parts: 1 }, {}, 'change'],
  ['its plate is still empty', 'design', { editing: true, empty: true }, {}, 'design'],
  ['the design was deleted', 'change', { editing: true, empty: true }, {}, 'design'],
  ['a design is on the plate', 'design', { editing: true, parts: 1 }, {}, 'change'],
  ['it is still being made', 'design', { editing: true, busy: true }, {}, 'design'],
  [
    'another model was open all the time',
    'design',
    { editing: true, parts: 2 },
    { before: { editing: true, parts: 2 } },
    'design',
  ],
  [
    'and the design joined it',
    'design',
    { editing: true, parts: 3 },
    { before: { editing: true, parts: 2 } },
    'change',
  ],
  ['the design was discarded', 'change', {}, {}, 'design'],
  ['it was saved', 'change', { slicerButton: 'Open in my slicer' }, {}, 'print'],
  ['the Workshop is only hidden', 'print', { workshop: false }, {}, 'print'],
  ['there is no slicer', 'print', { editing: true, slicers: true, noSlicer: true }, {}, 'saved'],
  ['its box was closed', 'saved', { editing: true }, {}, 'done'],
])('the guide follows the owner: %s', (_what, step, seen, more, next) => {
  expect(follow(run(step, more), { ...screen, ...seen }, 1000)).toBe(next);
});

test('the tip covers neither what the ring shows nor a box whose words have to be read', () => {
  const tip = { width: 350, height: 180 };
  const spots = [
    [0, 0],
    [900, 0],
    [430, 280],
    [0, 560],
    [900, 560],
  ];
  for (const [left, top] of spots) {
    const ring = ringAround({ left, top, width: 60, height: 40 }, 960, 600);
    const spot = besideRing(ring, tip, 960, 600);
    const apart =
      spot.left >= ring.left + ring.width ||
      spot.left + tip.width <= ring.left ||
      spot.top >= ring.top + ring.height ||
      spot.top + tip.height <= ring.top;
    expect(apart, `${left} ${top}`).toBe(true);
  }
  // At a large size of text: nothing is free beside the design, but most of it can be.
  const tile = { left: 208, top: 131, width: 248, height: 268 };
  const spot = besideRing(tile, { width: 350, height: 193 }, 720, 400);
  expect([spot.left > 350, spot.top < 20]).toEqual([true, true]);

  const around = { left: 300, top: 100, width: 400, height: 200 };
  const ring = ringAround({ left: 600, top: 250, width: 60, height: 34 }, 960, 600);
  expect(besideRing(ring, tip, 960, 600, { around }).top).toBeGreaterThan(300);

  // The name that was typed beside it is in sight.
  const settings = { left: 694, top: 150, width: 252, height: 342 };
  const model = { left: 180, top: 240, width: 415, height: 190 };
  const beside = besideRing(settings, { width: 350, height: 173 }, 960, 550, { model });
  expect([beside.side, beside.top + 173 <= model.top]).toEqual(['left', true]);
});
