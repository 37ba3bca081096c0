import { GEM_FLASH, GEM_WHY, type SwitchReason } from '../../ai/core/gemini.js';

export { GEM_LITE } from '../../ai/core/gemini.js';

/** Earlier defaults: adding a free key moves away from these, and from no model the owner picked. */
export const GEM_OLD_DEFAULTS: readonly string[] = GEM_FLASH;

/** Says why another Gemini model answered; follows the name of the model asked for. */
export function gemWhy(reason: string): string {
  return Object.hasOwn(GEM_WHY, reason) ? GEM_WHY[reason as SwitchReason] : GEM_WHY.slow;
}
