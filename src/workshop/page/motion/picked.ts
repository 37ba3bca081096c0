import type { KeyPose, Studio } from '../../../motion/core/spec.js';
import { chosenIds } from '../actions.js';
import { redraw, workshop } from '../state.js';
import { PRESETS } from './choices.js';

/** The owner's choices. They are kept until Pelmora closes. */
export const filmChoices = {
  preset: 'still',
  seconds: 4,
  studio: {
    look: 'studio',
    camera: 'three_quarter',
    move: 'still',
    size: 'square',
    quality: 'quick',
  } as Partial<Studio>,
  keys: ['standing', 'wave', 'standing'] as KeyPose['pose'][],
  more: {} as Record<string, string>,
};

export function set(changes: Partial<typeof filmChoices>): void {
  Object.assign(filmChoices, changes);
  redraw();
}

export const preset = () => PRESETS.find(({ id }) => id === filmChoices.preset)!;
export const figureId = () => {
  const figures = workshop.editing?.parts.filter(({ record }) => record.kind === 'figure') ?? [];
  return (figures.find(({ id }) => chosenIds().includes(id)) ?? figures[0])?.id;
};
export const isStill = () => preset().request.kind === 'still';
