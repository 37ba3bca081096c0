import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import sharp from 'sharp';

const STORE_TILES: [name: string, width: number, height: number][] = [
  ['StoreLogo', 50, 50],
  ['Square44x44Logo', 44, 44],
  ['Square150x150Logo', 150, 150],
  ['Wide310x150Logo', 310, 150],
];

/** Writes the icon in all the sizes that the installers and the Microsoft Store need. */
export async function packagePictures(icon: string, resources: string): Promise<void> {
  const save = async (file: string, width: number, height: number, margin: number) => {
    const side = Math.round(Math.min(width, height) * (1 - margin));
    const picture = await sharp(icon).resize(side, side, { kernel: 'nearest' }).toBuffer();
    const path = join(resources, file);
    await mkdir(dirname(path), { recursive: true });
    await sharp({ create: { width, height, channels: 4, background: '#0000' } })
      .composite([{ input: picture }])
      .png()
      .toFile(path);
  };
  await save('icon.png', 1024, 1024, 0);
  for (const [name, width, height] of STORE_TILES) await save(`appx/${name}.png`, width, height, 0.2);
}
