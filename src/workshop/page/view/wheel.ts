/** How long a roll of the wheel lasts. */
const ROLL = 500;
/** When a Mac's wheel last gave itself away. */
let rolledAt = -Infinity;

/** What Chromium still tells of a wheel's notches: 120 for each. */
export type Wheel = Pick<WheelEvent, 'deltaMode' | 'deltaX' | 'deltaY' | 'timeStamp'> & {
  wheelDeltaY?: number;
};

/** Whether a mouse's wheel turns, and no two fingers move on a touchpad. */
export function isMouse(wheel: Wheel, platform = plm.platform, ratio = devicePixelRatio): boolean {
  const { deltaMode, deltaX, deltaY, timeStamp, wheelDeltaY = 0 } = wheel;
  if (deltaMode !== 0) return true;
  if (platform !== 'darwin') return deltaX === 0 && wheelDeltaY % 120 === 0;
  // A Mac has no notches: it makes a wheel faster the faster it turns, by parts of pixels. Fingers move by whole ones.
  const pixels = deltaY * ratio;
  if (Math.abs(pixels - Math.round(pixels)) > 1e-5 * Math.max(1, Math.abs(pixels))) rolledAt = timeStamp;
  return timeStamp - rolledAt < ROLL;
}
