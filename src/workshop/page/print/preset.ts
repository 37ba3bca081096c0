import type { PrintPreset } from '../../../printer/core/channels.js';

/** What the next print file is made with. It follows the printer that the owner picks. */
export const choices = {
  preset: null as PrintPreset | null,
  what: 'all' as 'all' | 'chosen',
};
