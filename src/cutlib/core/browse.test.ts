/*
 * Tests the search and the step from a template to a 3D model on the real catalog, so renaming or
 * retagging templates can change the expected results.
 */
import { expect, it } from 'vitest';
import { catalog } from './library.js';
import { search } from './search.js';
import { to3d } from './to_3d.js';

const library = catalog();

it('searches names and tags, and categories only when nothing else is found', () => {
  const found = search(library, 'Ornament NAME');
  expect(found.length).toBeGreaterThan(5);
  expect(new Set(found.map(({ cat }) => cat)).size).toBeGreaterThan(1);
  expect(search(library, 'gift tags').length).toBeGreaterThan(4);
  expect(search(library, 'fall leaves')[0]?.name).toBe('Fall leaves, set of three');
  // Swaps in a single category whose label contains "Furry", to test the search by category.
  const cats = [{ id: 'pets', label: 'Furry pals', count: 13 }];
  expect(search({ ...library, cats }, 'furry name')).toHaveLength(8);
  expect(search(library, 'nothing of the kind')).toEqual([]);
});

// The sizes include both ends of the stencil limits: 20 mm is raised to 30, and 500 mm lowered to
// 400. `toMatchObject` ignores additional parameters, so a row lists just those it checks.
it.each([
  ['bday-name-age-topper', 160, '3D sign', 160, { kind: 'sign', sign_shape: 'outline', sign_size: 160 }],
  ['xmas-gift-tag-snowflake', 60, '3D keychain', 60, { kind: 'keychain', keychain_size: 60 }],
  ['xmas-gift-tag-snowflake', 120, '3D sign', 120, { sign_size: 120 }],
  ['ear-star', 20, '3D keychain', 25, {}],
  ['winter-cookie-cutter', 500, 'Cookie cutter', 200, { kind: 'cookie_cutter', cutter_size: 200 }],
])('%s of %d mm makes a %s of %d mm', (id, size, word, mm, params) => {
  const template = library.templates.find((one) => one.id === id) ?? { id, name: '', cat: 'home' };
  expect(to3d(template, size)).toMatchObject({
    word,
    mm,
    params,
    stencil: Math.min(400, Math.max(30, size)),
  });
});
