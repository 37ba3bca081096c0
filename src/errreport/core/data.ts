import { dataFile } from '../../base/core/data_file.js';

export const REPORTS = dataFile({ name: 'error_reports.json' });
