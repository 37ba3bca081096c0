/*
 * Defines the data file `design_usage.json` once, for sharing between modules.
 */
import { dataFile } from '../../base/core/data_file.js';

export const DESIGN_USAGE = dataFile({ name: 'design_usage.json' });
