const MOST_BYTES = 3.6 * 1024 * 1024;
const SIDES = [2000, 1600, 1200, 900];

interface PictureCopy {
  mime: string;
  /** Base64. */
  data: string;
}

/** The copy of a PNG or JPEG that goes to an AI: upright and no larger than it can use. */
export async function forAi(bytes: Uint8Array, mime: string): Promise<PictureCopy> {
  const asIs = { mime, data: Buffer.from(bytes).toString('base64') };
  try {
    // Heavy, and not needed for a start.
    const { default: sharp } = await import('sharp');
    const { width, height, orientation = 1 } = await sharp(bytes).metadata();
    if (orientation === 1 && bytes.length <= MOST_BYTES && Math.max(width, height) <= SIDES[0]!) return asIs;
    let copy = asIs;
    for (const side of SIDES) {
      const smaller = sharp(bytes)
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
