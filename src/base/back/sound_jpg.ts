const END = Buffer.of(0xff, 0xd9);

/**
 * Repairs a JPG so that all programs read it alike. Cameras and interrupted downloads may leave out its end mark, and
 * some programs then refuse it; it is added. Colors for printing presses (CMYK) look different in each program; they
 * become sRGB. A JPG that lacks more than its end mark is returned unchanged.
 */
export async function soundJpg(bytes: Buffer): Promise<Buffer> {
  if (bytes[0] !== 0xff || bytes[1] !== 0xd8) return bytes;
  // sharp is slow to load and not needed during startup.
  const { default: sharp } = await import('sharp');
  const ended = bytes.includes(END, pictureIn(bytes)) ? bytes : Buffer.concat([bytes, END]);
  try {
    const { space, hasProfile, orientation } = await sharp(ended).metadata();
    if (space === 'cmyk') {
      const seen = hasProfile ? sharp(ended).toColourspace('srgb') : await onScreen(ended);
      return await seen.withMetadata({ orientation }).jpeg({ quality: 95 }).toBuffer();
    }
    if (ended !== bytes) await sharp(ended).resize(64).toBuffer();
    return ended;
  } catch {
    return bytes;
  }

  /** Converts CMYK without a color profile in the same way as browsers. */
  async function onScreen(from: Buffer) {
    const { data, info } = await sharp(from)
      .pipelineColourspace('cmyk')
      .toColourspace('cmyk')
      .raw()
      .toBuffer({ resolveWithObject: true });
    const { width, height } = info;
    const rgb = Buffer.alloc(width * height * 3);
    for (let i = 0, k = 0; i < data.length; i += 4)
      for (let ink = 0; ink < 3; ink++) rgb[k++] = ((255 - data[i + ink]!) * (255 - data[i + 3]!)) / 255;
    return sharp(rgb, { raw: { width, height, channels: 3 } });
  }
}

/** Returns the position of the main picture. Cameras put a preview before it, which has an end mark of its own. */
function pictureIn(bytes: Buffer): number {
  let at = 2;
  while (at + 4 <= bytes.length && bytes[at] === 0xff && bytes[at + 1] !== 0xda)
    at += 2 + Math.max(2, bytes.readUInt16BE(at + 2));
  return at;
}
