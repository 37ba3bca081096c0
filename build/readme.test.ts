import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { catalog } from '../src/cutlib/core/library.js';
import { PRINTERS } from '../src/printer/core/tables.js';
import { loadCatalog } from '../src/studio/back/catalog.js';

const readme = readFileSync('README.md', 'utf8');

test('what the README counts for owners is there', async () => {
  const designs = catalog().cats.reduce((all, { count }) => all + count, 0);
  expect(readme).toContain(` ${(await loadCatalog()).length} makers `);
  expect(readme).toContain(` ${designs} designs`);
});

test('the README names the printers whose camera Print watch cannot use', () => {
  const told = /camera\*\* of the Bambu Lab (.+?), nor/.exec(readme)?.[1]?.split(/, | and /);
  const without = Object.values(PRINTERS).flatMap((one) =>
    one.family === 'bambu' && !one.cam ? [one.name.replace('Bambu Lab ', '')] : [],
  );
  expect(told?.toSorted()).toEqual(without.toSorted());
});
