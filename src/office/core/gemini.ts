import { GEM_FLASH, GEM_WHY, type SwitchReason } from '../../ai/core/gemini.js';

export { GEM_LITE } from '../../ai/core/gemini.js';

/** Former default models. Adding a free key replaces these, but never a model that the owner picked. */
export const GEM_OLD_DEFAULTS: readonly string[] = GEM_FLASH;

/**
 * Why another Gemini model answered, such as "has used up today's allowance". It follows the name of the
 * requested model.
 */
export function gemWhy(reason: string): string {
  return Object.hasOwn(GEM_WHY, reason) ? GEM_WHY[reason as SwitchReason] : GEM_WHY.slow;
}
