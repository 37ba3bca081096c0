import { MODELS } from './models.js';
import { PROV, type Model } from './providers.js';

/** Returns Google's models that may replace each other, in the order of Settings. */
const standingIn = (when: Model['standsIn']): readonly string[] =>
  MODELS.gemini.filter((model) => PROV.gemini.models[model]!.standsIn === when);
export const GEM_FLASH = standingIn('always');
/** Lighter and faster models, which are never used to build 3D models. */
export const GEM_LITES = standingIn('not in 3D');
export const GEM_LITE = GEM_LITES[0]!;
export const GEM_DEFAULT = GEM_FLASH[0]!;

/** Why another model than the requested one answered. */
export type SwitchReason = 'slow' | 'down' | 'day' | 'minute' | 'busy' | 'gone' | '3d';

/** What the owner reads after the name of the requested model. */
export const GEM_WHY: Readonly<Record<SwitchReason, string>> = {
  slow: 'is answering slowly right now',
  down: 'is having trouble right now',
  day: "has used up today's allowance",
  minute: 'is at its limit for the moment',
  busy: 'is busy right now',
  gone: "isn't available anymore",
  '3d': 'is too light for 3D models',
};
