const END = Buffer.of(0xff, 0xd9);

/**
 * The owner's JPG as all tools understand it alike. Where its end mark is missing, as cameras and cut downloads leave it,
 * some refuse it; colors for a printing press, each shows in its own way. One that lacks more than its end stays as it is.
 */
export async function soundJpg(bytes: Buffer): Promise<Buffer> {
  if (bytes[0] !== 0xff || bytes[1] !== 0xd8) return bytes;
  // Heavy, and not needed for a start.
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

  /** Inks as browsers mix them when the file doesn't say which they are. */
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

/** Where the picture itself begins: the small one that cameras put before it has an end mark, too. */
function pictureIn(bytes: Buffer): number {
  let at = 2;
  while (at + 4 <= bytes.length && bytes[at] === 0xff && bytes[at + 1] !== 0xda)
    at += 2 + Math.max(2, bytes.readUInt16BE(at + 2));
  return at;
}
