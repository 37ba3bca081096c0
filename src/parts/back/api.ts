import { createRequire } from 'node:module';
import type { PartsCatalogue } from '../core/catalogue.js';

/** The Library's catalogue; read once, the same object for everyone. */
export function partsCatalogue(): PartsCatalogue {
  return createRequire(import.meta.url)('../core/catalogue_data.cjs') as PartsCatalogue;
}
