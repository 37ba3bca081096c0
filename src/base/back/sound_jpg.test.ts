/*
 * Runs soundJpg() on pictures that sharp makes in memory. One test cuts bytes off the end of a
 * JPG, the other converts its colors to CMYK and compares the result with what a browser shows.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { soundJpg } from './sound_jpg.js';

const red = sharp({ create: { width: 60, height: 40, channels: 3, background: '#dc1e28' } });

test('soundJpg adds a missing end mark, but returns an incomplete JPG unchanged', async () => {
  const whole = await red
    .clone()
    .jpeg({ progressive: true })
    .withExif({ IFD0: { Artist: '\xff\xd9' } })
    .toBuffer();
  expect(await soundJpg(whole)).toBe(whole);
  expect(await soundJpg(whole.subarray(0, -2))).toEqual(whole);
  // Cutting 3 bytes takes the end mark and one byte of the picture, so adding the mark isn't
  // enough. The very same buffer has to come back, not a copy.
  for (const cut of [-3, -20, 30]) {
    const half = whole.subarray(0, cut);
    expect(await soundJpg(half)).toBe(half);
  }
});

test('CMYK colors become what browsers show, and the orientation is kept', async () => {
  const photo = await red.clone().withMetadata({ orientation: 6 }).jpeg().toBuffer();
  const inks = await sharp(photo).keepExif().toColourspace('cmyk').jpeg().toBuffer();
  const converted = sharp(await soundJpg(inks));
  expect(await converted.metadata()).toMatchObject({ space: 'srgb', width: 60, orientation: 6 });
  const pixels = await converted.raw().toBuffer();
  // Measured in Chromium. The 3D engine shows the same colors.
  const differences = [239, 8, 2].map((shade, i) => Math.abs(shade - pixels[i]!));
  // JPG compression shifts colors slightly, so the first pixel only has to be close.
  expect(Math.max(...differences)).toBeLessThan(6);
});
