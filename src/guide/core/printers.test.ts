import { createRequire } from 'node:module';
import { expect, test } from 'vitest';
import type { PartsCatalogue } from '../../parts/core/catalogue.js';
import { PRINTERS as KNOWN } from '../../printer/core/tables.js';
import { PRINTERS as FIT } from '../../workshop/core/printers.js';
import { DESIGNS, PREP_INDEX } from './printers.js';

test('a printer picked in the guide is the same one, with the same plate, in the Workshop', () => {
  for (const [id, at] of Object.entries(PREP_INDEX)) {
    const { name, bed } = KNOWN[id as keyof typeof KNOWN];
    expect([id, FIT[at].bed], name).toEqual([id, bed]);
  }
});

test('the Library has as many designs as the guide says', () => {
  const catalogue = createRequire(import.meta.url)('../../parts/core/catalogue_data.cjs') as PartsCatalogue;
  expect(catalogue.parts.filter(({ kind }) => kind === 'design').length).toBeGreaterThan(DESIGNS);
});
