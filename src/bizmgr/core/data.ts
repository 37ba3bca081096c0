import { dataFile } from '../../base/core/data_file.js';

export const MADE_FILES = dataFile({ name: 'bizmgr.json' });
