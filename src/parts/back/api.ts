import { createRequire } from 'node:module';
import type { PartsCatalogue } from '../core/catalogue.js';

/** Returns the Library's catalogue. It is read only once, and all callers share the same object, so don't change it. */
export function partsCatalogue(): PartsCatalogue {
  return createRequire(import.meta.url)('../core/catalogue_data.cjs') as PartsCatalogue;
}
