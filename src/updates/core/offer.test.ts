import { expect, test } from 'vitest';
import { isNewer, offeredFile } from './offer.js';
import { refusedRecently, rememberRefusal, type Refusals } from './refusals.js';

test.each([
  ['1.10.0', '1.9.9', true],
  ['1.24', '1.24.0', false],
  ['1.24.0.9', '1.24.0', false],
  ['1.25.0-beta', '1.24.1', true],
  ['', '0.1.0', false],
])('%s newer than %s: %s', (a, b, expected) => {
  expect(isNewer(a, b)).toBe(expected);
});

const ARM = 'https://x/Pelmora-2.0.0-arm64-mac.ZIP';
test.each([
  [['n.txt', ARM, 'a-x64.zip', 'a.exe'], ARM, 'a-x64.zip', 'a.exe'],
  [['a-Intel.zip'], undefined, 'a-Intel.zip', 'a-Intel.zip'],
  [['arm64/a-x64.zip', 'a.zip'], 'a.zip', 'arm64/a-x64.zip', 'arm64/a-x64.zip'],
  [[ARM], ARM, undefined, ARM],
  [[], undefined, undefined, undefined],
])(
  'of %j a Mac with an Apple chip takes %s, with an Intel chip %s, and Windows %s',
  (urls, apple, intel, windows) => {
    const offer = { version: '2.0.0', files: urls.map((url) => ({ url, sha512: '' })) };
    expect(offeredFile(offer, true, 'arm64')?.url).toBe(apple);
    expect(offeredFile(offer, true, 'x64')?.url).toBe(intel);
    expect(offeredFile(offer, false)?.url).toBe(windows);
  },
);

test('a refusal holds for a day, and only the newest 20 are kept', () => {
  const HOUR = 3_600_000;
  let kept: Refusals = { 'odd|': 'x' as unknown as number };
  for (let i = 1; i <= 21; i++) kept = rememberRefusal(kept, `1.0.${i}`, 'A', i);
  expect(Object.keys(kept)).toHaveLength(20);
  expect(refusedRecently(kept, '1.0.1', 'A', 30)).toBe(false);
  expect(refusedRecently(kept, '1.0.21', 'A', 24 * HOUR)).toBe(true);
  expect(refusedRecently(kept, '1.0.21', 'B', 30)).toBe(false);
  expect(refusedRecently(kept, '1.0.21', 'A', 24 * HOUR + 21)).toBe(false);
  expect(refusedRecently(kept, '1.0.21', 'A', 20 - HOUR)).toBe(false);
  expect(Object.keys(rememberRefusal(kept, '2.0.0', 'A', 25 * HOUR))).toEqual(['2.0.0|A']);
});
