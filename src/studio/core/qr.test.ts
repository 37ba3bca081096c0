import { expect, test } from 'vitest';
import { qrPayload } from './qr.js';

test.each([
  ['mybakery.com/menu', 'https://mybakery.com/menu'],
  ['\u200ehttps://mybakery.com/menu\u200b', 'https://mybakery.com/menu'],
  ['hello@mybakery.com', 'mailto:hello@mybakery.com'],
  ['mailto:hello@mybakery.com?subject=Cake', 'mailto:hello@mybakery.com?subject=Cake'],
  ['https://medium.com/@baker/cakes', 'https://medium.com/@baker/cakes'],
  ['tiktok.com/@my.bakery', 'https://tiktok.com/@my.bakery'],
])('the code for "%s" opens %s', (url, opened) => {
  expect(qrPayload({ qr_kind: 'url', url })).toBe(opened);
});

test('invisible characters in a copied Wi-Fi password are left out of the code', () => {
  expect(qrPayload({ qr_kind: 'wifi', ssid: 'Bakery', password: 'cake 2026\u200b' })).toContain(
    'P:cake 2026;',
  );
});
