import { latin1 } from '../../../base/core/bytes.js';
import { IMAGE_TYPES } from '../../core/attachments.js';

const MOST_BYTES = 3.6 * 1024 * 1024;
const SIDES = [2000, 1600, 1200, 900];

interface PictureCopy {
  mime: string;
  /** Base64. */
  data: string;
}

/**
 * Picture formats by their first bytes. Phones and browsers save some pictures with the wrong file extension, and an
 * AI refuses a picture whose type doesn't match its content.
 */
const FORMATS: readonly [begins: RegExp, mime: string][] = [
  [/^\x89PNG/, 'image/png'],
  [/^\xff\xd8\xff/, 'image/jpeg'],
  [/^GIF8/, 'image/gif'],
  [/^RIFF[^]{4}WEBP/, 'image/webp'],
  [/^[^]{4}ftyp/, 'image/heic'],
  [/^(?:II\*\0|MM\0\*)/, 'image/tiff'],
  [/^BM/, 'image/bmp'],
  [/^(?:\xef\xbb\xbf)?\s*</, 'image/svg+xml'],
];

/**
 * Returns the copy of a picture that is sent to an AI: upright, with the correct type, without private data, and no
 * larger than the AI can use.
 */
export async function forAi(bytes: Uint8Array, claimedMime: string): Promise<PictureCopy> {
  const head = latin1(bytes.subarray(0, 64));
  const mime = FORMATS.find(([begins]) => begins.test(head))?.[1] ?? claimedMime;
  const original = { mime, data: Buffer.from(bytes).toString('base64') };
  // Other formats aren't opened here. Drawing an SVG from a stranger, for example, could block the back end.
  if (!IMAGE_TYPES.includes(mime)) return original;
  try {
    // Loaded only when needed, because sharp is large and would slow down the start.
    const { default: sharp } = await import('sharp');
    // Many photos have small defects, such as a missing last byte, that other programs ignore as well.
    const picture = sharp(bytes, { failOn: 'none' });
    const { width, height, orientation = 1, exif, xmp, iptc } = await picture.metadata();
    // Phones store the owner's name and the place in their photos. The place may be a customer's home.
    const hasPrivateData = Boolean(exif ?? xmp ?? iptc);
    if (
      !hasPrivateData &&
      orientation === 1 &&
      bytes.length <= MOST_BYTES &&
      Math.max(width, height) <= SIDES[0]!
    )
      return original;
    let copy = original;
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
    // The AI may still be able to read the picture.
    return original;
  }
}
