/** Calculations that the back end and the hidden page share. */
export * from './backdrops.js';
export * from './choices.js';
export * from './placing.js';
export * from './tensors.js';
export * from './tiles.js';

export function clamp(value: number, low: number, high: number): number {
  return value < low ? low : value > high ? high : value;
}
