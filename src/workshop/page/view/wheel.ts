/** Milliseconds after a wheel event that only a mouse can cause. All wheel events in this time count as mouse events. */
const SAME_TURN = 500;
/** When the last event came that only a mouse can cause. */
let mouseAt = -Infinity;

/** Chromium still sets the old field `wheelDeltaY`: 120 for each notch of a mouse wheel. */
export type Wheel = Pick<WheelEvent, 'deltaMode' | 'deltaX' | 'deltaY' | 'timeStamp'> & {
  wheelDeltaY?: number;
};

/** Whether a wheel event comes from a mouse, and not from two fingers on a touchpad. */
export function isMouse(wheel: Wheel, platform = plm.platform, ratio = devicePixelRatio): boolean {
  const { deltaMode, deltaX, deltaY, timeStamp, wheelDeltaY = 0 } = wheel;
  if (deltaMode !== 0) return true;
  if (platform !== 'darwin') return deltaX === 0 && wheelDeltaY % 120 === 0;
  // Macs don't report notches. They speed up a mouse wheel the faster it turns, which results in fractions of pixels.
  // Touchpads scroll by whole pixels.
  const pixels = deltaY * ratio;
  if (Math.abs(pixels - Math.round(pixels)) > 1e-5 * Math.max(1, Math.abs(pixels))) mouseAt = timeStamp;
  return timeStamp - mouseAt < SAME_TURN;
}
