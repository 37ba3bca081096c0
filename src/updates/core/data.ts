import { dataFile } from '../../base/core/data_file.js';

export const REFUSALS = dataFile({ name: 'update_refusals.json', stays: true });
