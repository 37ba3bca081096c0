import { dataFile } from '../../base/core/data_file.js';
import { fields, list } from '../../base/core/read.js';

/** Which Library photos there are, and which saved models use them. */
export const PHOTO_INDEX = dataFile({
  name: 'libphoto_index.json',
  sync: 'uses',
  largestMiB: 64,
  /** The photos of both stay, so what uses them has to. */
  merged(next, here) {
    const refs = { ...fields(next.refs) };
    for (const [photo, models] of Object.entries(fields(here.refs)))
      refs[photo] = [...new Set([...list(refs[photo]), ...list(models)])];
    const full = [...new Set([...list(here.full), ...list(next.full)])];
    return { ...next, copies: { ...fields(here.copies), ...fields(next.copies) }, refs, full };
  },
});
