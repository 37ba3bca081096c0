import { expect, test } from 'vitest';
import { qrPayload } from './qr.js';

test.each([
  ['mybakery.com/menu', 'https://mybakery.com/menu'],
  ['\u200ehttps://mybakery.com/menu\u200b', 'https://mybakery.com/menu'],
  ['hello@mybakery.com', 'mailto:hello@mybakery.com'],
  ['mailto:hello@mybakery.com?subject=Cake', 'mailto:hello@mybakery.com?subject=Cake'],
  ['https://medium.com/@baker/cakes', 'https://medium.com/@baker/cakes'],
  ['tiktok.com/@my.bakery', 'https://tiktok.com/@my.bakery'],
])('who types %s gets a code that opens %s', (url, opened) => {
  expect(qrPayload({ qr_kind: 'url', url })).toBe(opened);
});

test('a copied Wi-Fi password brings nothing unseen into the code', () => {
  expect(qrPayload({ qr_kind: 'wifi', ssid: 'Bakery', password: 'cake 2026\u200b' })).toContain(
    'P:cake 2026;',
  );
});
