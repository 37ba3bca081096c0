import { dataFile } from '../../base/core/data_file.js';

/**
 * What Pelmora has learned about this computer, for example that 'Best edges' fails. Keep it out of sync and backups,
 * because another computer may be more powerful.
 */
export const LEARNED = dataFile({ name: 'photo_ai.json' });
