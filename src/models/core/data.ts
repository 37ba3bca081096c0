import { dataFile } from '../../base/core/data_file.js';
import { fields, list } from '../../base/core/read.js';

/** The photos for Library designs, and the saved models that use them. */
export const PHOTO_INDEX = dataFile({
  name: 'libphoto_index.json',
  sync: 'uses',
  largestMiB: 64,
  /** The photos of both computers are kept, so the lists of the models that use them are merged. */
  merged(next, here) {
    const refs = { ...fields(next.refs) };
    for (const [photo, models] of Object.entries(fields(here.refs)))
      refs[photo] = [...new Set([...list(refs[photo]), ...list(models)])];
    const full = [...new Set([...list(here.full), ...list(next.full)])];
    return { ...next, copies: { ...fields(here.copies), ...fields(next.copies) }, refs, full };
  },
});
