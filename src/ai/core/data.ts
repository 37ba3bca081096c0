import { dataFile } from '../../base/core/data_file.js';

export const ENDED = dataFile({ name: 'ended_models.json' });
