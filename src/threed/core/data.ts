import { dataFile } from '../../base/core/data_file.js';

export const FIGURES = dataFile({ name: 'meshy_figures.json' });
