import sharp from 'sharp';
import { readFonts } from '../../src/cutlib/back/fonts.js';
import { check } from '../../src/cutlib/core/cut2d/check.js';
import { svg } from '../../src/cutlib/core/cut2d/svg.js';
import { bbox, K, offset, toRings, type Shape } from '../../src/cutlib/core/geom.js';
import { fitText, setFontBytes } from '../../src/cutlib/core/text.js';
import { pairs, timed, type Pair } from './measure.js';

export interface Measured extends Pair {
  what: string;
  than: string;
}

const RUNS = 9;

export async function cutFiles(): Promise<Measured[]> {
  setFontBytes(readFonts());
  const word = (): Shape => fitText('Congratulations!', 'great-vibes', 0, 0, 200, 60);
  const letters = word();
  const outlined = offset(letters, 2.5);
  const { w, h, x, y } = bbox(outlined);
  const rings = toRings(outlined, 0.3, 1, 1 - x, 1 - y);
  const file = svg({ W: w + 2, H: h + 2, layers: [{ id: 'a', name: 'A', color: '#000000', rings }] });
  // The same outline drawn by sharp, for comparison.
  const drawing = Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-5 -5 210 70" width="2000"><path d="${toPath(letters)}" stroke="#000" stroke-width="5" stroke-linejoin="round"/></svg>`,
  );
  word();
  check(file);
  const welded = await pairs(RUNS, async () => {
    const ms = timed(() => offset(word(), 2.5));
    const from = performance.now();
    await sharp(drawing).raw().toBuffer();
    return { ms, bare: performance.now() - from };
  });
  const checked = await pairs(RUNS, () => ({
    ms: timed(() => check(file)),
    bare: timed(() => file.match(/[\d.]+/g)?.map(Number)),
  }));
  return [
    { what: 'Welded word with its outline', ...welded, than: 'drawing it as a picture' },
    { what: 'Check of its cut file', ...checked, than: 'reading its numbers' },
  ];
}

function toPath(shape: Shape): string {
  return shape.map((path) => `M${path.map(({ X, Y }) => `${X / K} ${Y / K}`).join('L')}Z`).join('');
}
