import { expect, test } from 'vitest';
import { isMouse } from './wheel.js';

let now = 0;
/** Far apart, so that none belongs to the roll before it. */
const turned = (platform: string, deltaY: number, wheelDeltaY: number, ratio = 1, after = 10_000) =>
  isMouse({ deltaMode: 0, deltaX: 0, deltaY, wheelDeltaY, timeStamp: (now += after) }, platform, ratio);

test.each([
  ['a notch on Windows', 'win32', 100, -120, 1, true],
  ['the same where all is shown half as large again', 'win32', 100 / 1.5, -120, 1.5, true],
  ['a touchpad on Windows', 'win32', 7, -8, 1, false],
  ["a mouse's slow wheel on a Mac", 'darwin', 4.000244140625, -12, 2, true],
  ['the same on an enlarged page', 'darwin', 4.000244140625 / 1.2, -12, 2.4, true],
  ['a touchpad on a Mac', 'darwin', 3, -9, 2, false],
  ['the same on an enlarged page', 'darwin', 7 / 1.2, -21, 2.4, false],
  ['a swipe over it that is as long as a notch', 'darwin', 40, -120, 2, false],
])('%s', (_name, platform, deltaY, wheelDeltaY, ratio, mouse) =>
  expect(turned(platform, deltaY, wheelDeltaY, ratio)).toBe(mouse),
);

test("a Mac's wheel stays one when it happens to move by whole pixels", () => {
  turned('darwin', 4.000244140625, -12);
  expect(turned('darwin', 60, -180, 1, 30)).toBe(true);
  expect(turned('darwin', 60, -180, 1, 2000)).toBe(false);
});
