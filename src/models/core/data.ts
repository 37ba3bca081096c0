import { dataFile } from '../../base/core/data_file.js';

/** Which Library photos there are, and which saved models use them. */
export const PHOTO_INDEX = dataFile({ name: 'libphoto_index.json', sync: 'uses', largestMiB: 64 });
