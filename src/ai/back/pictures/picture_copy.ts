import { latin1 } from '../../../base/core/bytes.js';
import { IMAGE_TYPES } from '../../core/attachments.js';

const MOST_BYTES = 3.6 * 1024 * 1024;
const SIDES = [2000, 1600, 1200, 900];

interface PictureCopy {
  mime: string;
  /** Base64. */
  data: string;
}

/** Phones and browsers save pictures under endings of other kinds, and an AI refuses what isn't what it is called. */
const KINDS: readonly [begins: RegExp, mime: string][] = [
  [/^\x89PNG/, 'image/png'],
  [/^\xff\xd8\xff/, 'image/jpeg'],
  [/^GIF8/, 'image/gif'],
  [/^RIFF[^]{4}WEBP/, 'image/webp'],
  [/^[^]{4}ftyp/, 'image/heic'],
  [/^(?:II\*\0|MM\0\*)/, 'image/tiff'],
  [/^BM/, 'image/bmp'],
  [/^(?:\xef\xbb\xbf)?\s*</, 'image/svg+xml'],
];

/** The copy of a picture that goes to an AI: called what it is, upright and no larger than it can use. */
export async function forAi(bytes: Uint8Array, named: string): Promise<PictureCopy> {
  const head = latin1(bytes.subarray(0, 64));
  const mime = KINDS.find(([begins]) => begins.test(head))?.[1] ?? named;
  const asIs = { mime, data: Buffer.from(bytes).toString('base64') };
  // No stranger's drawing is read by the back end itself.
  if (!IMAGE_TYPES.includes(mime)) return asIs;
  try {
    // Heavy, and not needed for a start.
    const { default: sharp } = await import('sharp');
    // Many photos have a small fault, such as a missing last byte, which every program overlooks.
    const picture = sharp(bytes, { failOn: 'none' });
    const { width, height, orientation = 1, exif, xmp, iptc } = await picture.metadata();
    // A phone writes into its photos whose it is and where they were taken: a customer's home, say.
    const isTelling = Boolean(exif ?? xmp ?? iptc);
    if (!isTelling && orientation === 1 && bytes.length <= MOST_BYTES && Math.max(width, height) <= SIDES[0]!)
      return asIs;
    let copy = asIs;
    for (const side of SIDES) {
      const smaller = picture
        .clone()
        .autoOrient()
        .resize({ width: side, height: side, fit: 'inside', withoutEnlargement: true });
      if (mime === 'image/png') {
        const png = await smaller.clone().png().toBuffer();
        if (png.length <= MOST_BYTES) return { mime, data: png.toString('base64') };
      }
      const jpeg = await smaller.flatten({ background: '#ffffff' }).jpeg({ quality: 85 }).toBuffer();
      copy = { mime: 'image/jpeg', data: jpeg.toString('base64') };
      if (jpeg.length <= MOST_BYTES) break;
    }
    return copy;
  } catch {
    // What can't be read here, the AI may still read.
    return asIs;
  }
}
