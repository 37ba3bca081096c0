import { expect, it } from 'vitest';
import { toUtf8 } from './bytes.js';
import { checkPictureSize, imageSize } from './picture_size.js';

const png = (w: number, h: number) => {
  const bytes = new Uint8Array(33);
  bytes.set([0x89, ...toUtf8('PNG\r\n\x1a\n'), 0, 0, 0, 13, ...toUtf8('IHDR')]);
  const view = new DataView(bytes.buffer);
  view.setUint32(16, w);
  view.setUint32(20, h);
  return bytes;
};
const svg = (attributes: string) =>
  toUtf8(`<?xml version="1.0"?><svg ${attributes} viewBox="0 0 1 1"></svg>`);

it('refuses a picture that claims too much, before it is decoded', () => {
  expect(checkPictureSize(png(12_000, 5000), 'png')).toEqual({ w: 12_000, h: 5000 });
  expect(() => checkPictureSize(png(50_000, 10), 'png')).toThrow('too big (50,000 × 10 pixels)');
  expect(() => checkPictureSize(png(8000, 8000), 'png')).toThrow('60 megapixels');
  expect(() => checkPictureSize(png(0, 10), 'png')).toThrow("can't be read");
  const foreign = toUtf8('RIFF----WEBPEXIF <svg width="9" height="9">');
  expect(() => checkPictureSize(foreign, 'jpg')).toThrow("can't be read");
  expect(() => checkPictureSize(toUtf8('not a picture, but long enough'), 'svg')).toThrow('That SVG picture');
});

it('measures a JPEG behind its EXIF block, and drawings in any unit', () => {
  const exif = [0xff, 0xe1, 0, 8, 1, 2, 3, 4, 5, 6];
  const frame = [0xff, 0xc2, 0, 17, 8, 0x03, 0x20, 0x04, 0xb0, 3, 0, 0, 0, 0];
  expect(imageSize(Uint8Array.of(0xff, 0xd8, ...exif, ...frame))).toEqual({ w: 1200, h: 800 });
  expect(imageSize(Uint8Array.of(0xff, 0xd8, ...exif, 0xff, 0xda, ...frame))).toBeUndefined();
  expect(imageSize(svg(`width="50mm" height = '20mm'`))).toEqual({ w: 189, h: 76 });
  expect(checkPictureSize(svg('width="100%"'), 'svg')).toEqual({ w: 0, h: 0, vector: true });
});
