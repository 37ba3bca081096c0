import { expect, test } from 'vitest';
import { scrubSecrets } from './scrub_secrets.js';

const KEY = 'Xy1'.repeat(12);
const PATH = '/home/anna/orders/2026/wedding_photos_of_the_whole_family_and_friends_0412/list';

test.each([
  [`my key sk-proj-${KEY}, ok`, 'my key <key>, ok'],
  [`keysk-ant-${KEY}`, 'key<key>'],
  ['a desk-organizer-with-drawers-and-lid', 'a desk-organizer-with-drawers-and-lid'],
  ['xoxb-1234567890-ab', '<key>'],
  ['Cookie: bearer\n  abcdefgh+ijklmnop', 'Cookie: bearer <secret>'],
  [
    'Basic dXNlcjpwYXNz, but a Basic package and a token limit',
    'Basic <secret>, but a Basic package and a token limit',
  ],
  ['wifi password: hunter2, and the pin code is 4711', 'wifi password: <secret>, and the pin code <secret>'],
  [`eyJhbGciOiJIUzI1.eyJzdWIiOiIx.c2ln`, '<secret>'],
  [`id ${'0a'.repeat(16)}`, 'id <secret>'],
  [`id ${'0a'.repeat(15)}`, `id ${'0a'.repeat(15)}`],
  [`${KEY}+${KEY}==`, '<secret>'],
  [PATH, '/home/anna/orders/2026/<secret>/list'],
  ['a/b/Kx7Qm2Zp9Rt4Wv8Ls3Nd6Hf1Jg5Bc0Ty7Ue2Io9/c', '<secret>'],
])('%s', (text, expected) => {
  expect(scrubSecrets(text)).toBe(expected);
});
