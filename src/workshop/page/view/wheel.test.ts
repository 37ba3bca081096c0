import { expect, test } from 'vitest';
import { isMouse } from './wheel.js';

interface Turn {
  platform: 'win32' | 'darwin';
  deltaY: number;
  wheelDeltaY: number;
  /** How much the page is enlarged, as `devicePixelRatio`. */
  ratio?: number;
  /**
   * Milliseconds since the event before. By default they are so far apart that none counts as part of the same turn.
   */
  after?: number;
}

let now = 0;
function comesFromMouse({ platform, deltaY, wheelDeltaY, ratio = 1, after = 10_000 }: Turn): boolean {
  now += after;
  return isMouse({ deltaMode: 0, deltaX: 0, deltaY, wheelDeltaY, timeStamp: now }, platform, ratio);
}

/** What a Mac reports for a slow turn of a mouse wheel. */
const SLOW = 4.000244140625;

test.each<[string, Turn]>([
  ['a notch on Windows', { platform: 'win32', deltaY: 100, wheelDeltaY: -120 }],
  ['a notch on an enlarged screen', { platform: 'win32', deltaY: 100 / 1.5, wheelDeltaY: -120, ratio: 1.5 }],
  ['a slow turn on a Mac', { platform: 'darwin', deltaY: SLOW, wheelDeltaY: -12, ratio: 2 }],
  [
    'a slow turn on an enlarged page',
    { platform: 'darwin', deltaY: SLOW / 1.2, wheelDeltaY: -12, ratio: 2.4 },
  ],
])('%s comes from a mouse', (_, turn) => expect(comesFromMouse(turn)).toBe(true));

test.each<[string, Turn]>([
  ['a swipe on Windows', { platform: 'win32', deltaY: 7, wheelDeltaY: -8 }],
  ['a swipe on a Mac', { platform: 'darwin', deltaY: 3, wheelDeltaY: -9, ratio: 2 }],
  ['a swipe on an enlarged page', { platform: 'darwin', deltaY: 7 / 1.2, wheelDeltaY: -21, ratio: 2.4 }],
  ['a swipe as long as a notch', { platform: 'darwin', deltaY: 40, wheelDeltaY: -120, ratio: 2 }],
])('%s comes from a touchpad', (_, turn) => expect(comesFromMouse(turn)).toBe(false));

test("a Mac's mouse wheel is still recognized when it happens to move by whole pixels", () => {
  comesFromMouse({ platform: 'darwin', deltaY: SLOW, wheelDeltaY: -12 });
  const wholePixels: Turn = { platform: 'darwin', deltaY: 60, wheelDeltaY: -180 };
  expect(comesFromMouse({ ...wholePixels, after: 30 })).toBe(true);
  expect(comesFromMouse({ ...wholePixels, after: 2000 })).toBe(false);
});
