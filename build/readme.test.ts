import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { catalog } from '../src/cutlib/core/library.js';
import { PRINTERS } from '../src/printer/core/tables.js';
import { loadCatalog } from '../src/studio/back/catalog.js';

const readme = readFileSync('README.md', 'utf8');

test('the README states the right numbers of makers and designs', async () => {
  const designs = catalog().cats.reduce((all, { count }) => all + count, 0);
  expect(readme).toContain(` ${(await loadCatalog()).length} makers `);
  expect(readme).toContain(` ${designs} designs`);
});

test('the README names the printers whose camera Print watch cannot use', () => {
  const named = /camera\*\* of the Bambu Lab (.+?), nor/.exec(readme)?.[1]?.split(/, | and /);
  const without = Object.values(PRINTERS).flatMap((one) =>
    one.family === 'bambu' && !one.cam ? [one.name.replace('Bambu Lab ', '')] : [],
  );
  expect(named?.toSorted()).toEqual(without.toSorted());
});

const PAGES = ['README.md', 'CONTRIBUTING.md', 'docs/phone.md', 'docs/releasing.md', 'docs/sync.md'];

test.each(PAGES)('every path in %s exists', (page) => {
  const paths = readFileSync(page, 'utf8').match(/(?<![\w./-])(?:src|build|e2e|docs)\/[\w./-]*[\w/]/g) ?? [];
  expect(paths.filter((path) => !existsSync(path))).toEqual([]);
});

test("the README's map has every folder of src", () => {
  expect(readdirSync('src').filter((folder) => !readme.includes(` ${folder}/ `))).toEqual([]);
});
