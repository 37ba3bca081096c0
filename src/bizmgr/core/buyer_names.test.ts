import { expect, test } from 'vitest';
import { cpuTime } from '../../base/fixtures/cpu_time.js';
import { Buyers } from './buyer_names.js';

test.each([
  ['Chloe Smith', "Chloe Smith's sign, chloesmith and Chloé", '* sign, * and *'],
  ['Tom Wood', 'Wood sign for the Woods, Wood family and Mr Wood', 'Wood sign for the *, * family and Mr *'],
  ['Rose Tyler', 'Rose gold ring for Rose Tyler', 'Rose gold ring for *'],
  ['Mara Quill (toy_fan)', 'Toy for Mara Quill, by toy_fan', 'Toy for *, by *'],
  ['maraquill', 'Toy for Mara Quill', 'Toy for *'],
  ['dragon_queen', 'Dragon toy for Dragon Queen', 'Dragon toy for *'],
])('without the names of %s, %j becomes %j', (buyer, text, left) => {
  expect(new Buyers([buyer]).without(text, '*')).toBe(left);
});

test('many buyers are found quickly in many texts', () => {
  const names = Array.from({ length: 5000 }, (_, i) => `An${'abcdefghij'.repeat(2).slice(i % 10)} Que${i}ll`);
  const time = cpuTime(() => {
    const buyers = new Buyers(names);
    for (let i = 0; i < 300; i++) buyers.without('Name keychain with a long title, for pets and people');
  });
  expect(time).toBeLessThan(1500);
});
