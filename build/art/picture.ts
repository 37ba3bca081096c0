import { mkdir, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import sharp from 'sharp';
import type { Canvas } from './paint/canvas.js';
import { RGBA } from './paint/palette.js';

/**
 * Saves a picture as PNG or lossless WebP, depending on the file's name. Each pixel becomes `scale` × `scale` pixels.
 */
export async function save(c: Canvas, file: string, scale = 1): Promise<void> {
  const w = c.w * scale;
  const h = c.h * scale;
  const pixels = Buffer.alloc(w * h * 4);
  for (let y = 0; y < h; y++)
    for (let x = 0; x < w; x++)
      pixels.set(RGBA[c.data[Math.floor(y / scale) * c.w + Math.floor(x / scale)]!]!, (y * w + x) * 4);
  const image = sharp(pixels, { raw: { width: w, height: h, channels: 4 } });
  const bytes = file.endsWith('.webp')
    ? await image.removeAlpha().webp({ lossless: true, effort: 6 }).toBuffer()
    : await image.png({ compressionLevel: 9 }).toBuffer();
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, bytes);
}
