/** The photo tools' arithmetic: the back end's makers and the hidden photo-AI page use the same functions. */
export * from './backdrops.js';
export * from './choices.js';
export * from './placing.js';
export * from './tensors.js';
export * from './tiles.js';

export function clamp(value: number, low: number, high: number): number {
  return value < low ? low : value > high ? high : value;
}
