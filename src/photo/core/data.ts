import { dataFile } from '../../base/core/data_file.js';

/** What was learned about this computer. It must stay out of sync and backups: another computer may be stronger. */
export const LEARNED = dataFile({ name: 'photo_ai.json' });
