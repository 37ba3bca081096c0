import { expect, test } from 'vitest';
import type { LibraryPart, PartsCatalogue } from './catalogue.js';
import { search, shelves } from './shelves.js';

const part = (id: string, name: string, cat: string, blurb?: string): LibraryPart => ({
  id,
  name,
  cat,
  sub: null,
  kind: 'design',
  pair: false,
  color: '#d8392b',
  params: [],
  blurb,
  thumb: true,
});
const catalogue: PartsCatalogue = {
  ref_height: 150,
  categories: [
    { id: 'gifts', label: 'Personalized gifts', subs: [], group: 'designs' },
    { id: 'cottage', label: 'Cottage & fairy garden', subs: [], group: 'designs' },
    { id: 'flags', label: 'Country flags', subs: [], group: 'designs' },
  ],
  starter_categories: [{ id: 'bodies', label: 'Bodies' }],
  parts: [
    part('toadstool_house', 'Toadstool house', 'cottage', 'A mushroom cottage with a café table.'),
    part('mushroom_lamp', 'Mushroom lamp', 'cottage'),
    part('name_keychain', 'Name keychain', 'gifts', 'Any name in raised letters.'),
    part('fairy_door', 'Fairy door', 'gifts', 'With a name on it.'),
  ],
  starters: [{ id: 'body_hero', name: 'Hero', cat: 'bodies', thumb: true }],
};
const all = shelves(catalogue);

test('empty categories are left out', () => {
  expect(all.map(({ id }) => id)).toEqual(['p:gifts', 'p:cottage', 's:bodies']);
});

test.each([
  ['mushroom', ['mushroom_lamp', 'toadstool_house']],
  ['Mushrooms', ['mushroom_lamp', 'toadstool_house']],
  ['name', ['name_keychain', 'fairy_door']],
  ['fairy', ['fairy_door', 'toadstool_house', 'mushroom_lamp']],
  ['fairy lamp', ['mushroom_lamp']],
  ['CAFE', ['toadstool_house']],
  ['key ring', ['name_keychain']],
  ['keyring', ['name_keychain']],
  ['keychian', ['name_keychain']],
  ['mushrom', ['mushroom_lamp', 'toadstool_house']],
  ['hero', ['body_hero']],
  ['I want a name keychain for my daughter Zoë', ['name_keychain']],
  ['a submarine for the bathtub', []],
  ['  ', []],
])('"%s" finds %j', (words, ids) => {
  expect(search(all, words).map(({ id }) => id)).toEqual(ids);
});
