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
  ['the build plate is still empty', 'design', { editing: true, empty: true }, {}, 'design'],
  ['the design was deleted', 'change', { editing: true, empty: true }, {}, 'design'],
  ['a design is on the plate', 'design', { editing: true, parts: 1 }, {}, 'change'],
  ['the design is still being made', 'design', { editing: true, busy: true }, {}, 'design'],
  [
    'only a model is open that was open before',
    'design',
    { editing: true, parts: 2 },
    { before: { editing: true, parts: 2 } },
    'design',
  ],
  [
    'a design was added to a model that was open before',
    'design',
    { editing: true, parts: 3 },
    { before: { editing: true, parts: 2 } },
    'change',
  ],
  ['the design was discarded', 'change', {}, {}, 'design'],
  ['the design was saved', 'change', { slicerButton: 'Open in my slicer' }, {}, 'print'],
  ['the Workshop is only hidden', 'print', { workshop: false }, {}, 'print'],
  ['there is no slicer', 'print', { editing: true, slicers: true, noSlicer: true }, {}, 'saved'],
  ['the message that there is no slicer was closed', 'saved', { editing: true }, {}, 'done'],
])('the guide follows the owner: %s', (_what, step, seen, more, next) => {
  expect(follow(run(step, more), { ...screen, ...seen }, 1000)).toBe(next);
});

test('the tip covers neither the ring nor a box with text that the owner has to read', () => {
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
  // With large text, the tip doesn't fit beside the design, but it can leave most of it visible.
  const tile = { left: 208, top: 131, width: 248, height: 268 };
  const spot = besideRing(tile, { width: 350, height: 193 }, 720, 400);
  expect(spot.left).toBeGreaterThan(350);
  expect(spot.top).toBeLessThan(20);

  const around = { left: 300, top: 100, width: 400, height: 200 };
  const ring = ringAround({ left: 600, top: 250, width: 60, height: 34 }, 960, 600);
  expect(besideRing(ring, tip, 960, 600, { around }).top).toBeGreaterThan(300);

  // The tip leaves the model visible, because the owner looks for the name that they have typed.
  const settings = { left: 694, top: 150, width: 252, height: 342 };
  const model = { left: 180, top: 240, width: 415, height: 190 };
  const beside = besideRing(settings, { width: 350, height: 173 }, 960, 550, { model });
  expect(beside.side).toBe('left');
  expect(beside.top + 173).toBeLessThanOrEqual(model.top);
});
