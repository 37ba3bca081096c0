import sharp from 'sharp';
import { expect, test } from 'vitest';
import { soundJpg } from './sound_jpg.js';

const red = sharp({ create: { width: 60, height: 40, channels: 3, background: '#dc1e28' } });

test('a JPG without its end mark gets one, half a copy stays half', async () => {
  const whole = await red
    .clone()
    .jpeg({ progressive: true })
    .withExif({ IFD0: { Artist: '\xff\xd9' } })
    .toBuffer();
  expect(await soundJpg(whole)).toBe(whole);
  expect(await soundJpg(whole.subarray(0, -2))).toEqual(whole);
  for (const cut of [-3, -20, 30]) {
    const half = whole.subarray(0, cut);
    expect(await soundJpg(half)).toBe(half);
  }
});

test('colors for a printing press become those that browsers show, turned as the camera was held', async () => {
  const photo = await red.clone().withMetadata({ orientation: 6 }).jpeg().toBuffer();
  const inks = await sharp(photo).keepExif().toColourspace('cmyk').jpeg().toBuffer();
  const made = sharp(await soundJpg(inks));
  expect(await made.metadata()).toMatchObject({ space: 'srgb', width: 60, orientation: 6 });
  const pixels = await made.raw().toBuffer();
  // As measured in Chromium; the engine shows the same.
  const off = [239, 8, 2].map((shade, i) => Math.abs(shade - pixels[i]!));
  expect(Math.max(...off)).toBeLessThan(6);
});
