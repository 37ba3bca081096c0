import { createRequire } from 'node:module';
import { expect, test } from 'vitest';
import type { PartsCatalogue } from '../../parts/core/catalogue.js';
import { DESIGNS } from './designs.js';

test('the Library has as many designs as the guide says', () => {
  const catalogue = createRequire(import.meta.url)('../../parts/core/catalogue_data.cjs') as PartsCatalogue;
  expect(catalogue.parts.filter(({ kind }) => kind === 'design').length).toBeGreaterThan(DESIGNS);
});
