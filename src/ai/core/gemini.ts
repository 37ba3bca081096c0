/** Google's model ids. Full Flash models first, in the order in which they stand in for each other. */
export const GEM_FLASH = ['gemini-3.6-flash', 'gemini-3.8-flash'] as const;
/** Lighter and faster; never used to build 3D models. */
export const GEM_LITE = 'gemini-3.5-flash-lite';
export const GEM_PRO = 'gemini-3.1-pro-preview';
export const GEM_FAMILY: readonly string[] = [...GEM_FLASH, GEM_LITE];
export const GEM_DEFAULT: string = GEM_FLASH[0];

/** Why another model than the one asked for answered. */
export type SwitchReason = 'slow' | 'down' | 'day' | 'minute' | 'busy' | 'gone' | '3d';

/** Follows the name of the model that was asked for. */
export const GEM_WHY: Readonly<Record<SwitchReason, string>> = {
  slow: 'is answering slowly right now',
  down: 'is having trouble right now',
  day: "has used up today's allowance",
  minute: 'is at its limit for the moment',
  busy: 'is busy right now',
  gone: "isn't available anymore",
  '3d': 'is too light for 3D models',
};
