import sharp from 'sharp';
import { evenLight } from '../core/light.js';
import { decode } from './picture.js';

/**
 * Evens out the light on a photographed drawing, for Studio makers that trace it in the 3D engine. Returns the path
 * of the corrected copy, or `file` itself if nothing needs correcting.
 */
export async function evenPicture(file: string): Promise<string> {
  // The engine may be able to read a picture that can't be read here.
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
