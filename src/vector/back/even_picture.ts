import sharp from 'sharp';
import { evenLight } from '../core/light.js';
import { decode } from './picture.js';

/** For whoever else traces a photographed drawing: its path without the uneven light, or that of the picture itself. */
export async function evenPicture(file: string): Promise<string> {
  // What can't be read here may still be read by them.
  const picture = await decode(file).catch(() => null);
  const even = picture && evenLight(picture.rgba, picture.w, picture.h);
  if (!even || even === picture.rgba) return file;
  const { w: width, h: height, orientation } = picture;
  const out = file.replace(/\.\w+$/, '.even.png');
  await sharp(even, { raw: { width, height, channels: 4 } })
    .withMetadata({ orientation })
    .png()
    .toFile(out);
  return out;
}
