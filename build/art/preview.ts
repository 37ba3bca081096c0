// Shows the office with everybody in it, assembled from the finished pictures as on the page:
//   node --import tsx build/art/preview.ts OUT.png [hired] [walking] [x,y,w,h,scale]
import { join } from 'node:path';
import sharp, { type OverlayOptions } from 'sharp';
import { BASE_IDS } from '../../src/office/core/desks.js';
import { PEOPLE, seatOf } from '../../src/office/core/people.js';
import { routeToMaster } from '../../src/office/core/routes.js';

const PAGE = join(import.meta.dirname, '../../src/office/page');
const [out, ...wishes] = process.argv.slice(2);
const hired = wishes.includes('hired');
const walking = wishes.includes('walking');

/**
 * Composited in the order of this list: what is added later covers what is already there.
 */
const layers: OverlayOptions[] = [];
const add = (file: string, left: number, top: number): void => {
  layers.push({ input: join(PAGE, 'assets', file), left: Math.round(left), top: Math.round(top) });
};
if (hired) add('hire/o4_plate.png', 741, 46);
for (const id of ['mascot', ...BASE_IDS]) {
  // Walkers have odd numbers and leave their places empty. The mascot stays, since
  // Number('mascot') is NaN and NaN % 2 counts as false.
  if (walking && Number(id) % 2) continue;
  const { x, y, cut } = PEOPLE[id]!;
  const left = hired && id === '04' ? x - 15 : x;
  // The body begins `cut` rows below the top of the head, which is where cutOuts separated the
  // two.
  add(`people/${id}_body.png`, left, y + cut);
  add(`people/${id}_head.png`, left, y);
}
if (hired) {
  const centered = async (file: string, x: number, y: number): Promise<void> => {
    const { width } = await sharp(join(PAGE, 'assets', file)).metadata();
    add(file, x - width / 2, y);
  };
  // Each seat goes in before its front picture, which has to cover it.
  await centered('hire/17_seat.png', 878, 88);
  add('hire/o4_front.png', 849, 117);
  await centered('hire/18_seat.png', 1346, 404);
  add('hire/18_front.png', 1300, 451);
}
if (walking)
  for (const id of BASE_IDS.filter((i) => Number(i) % 2 && i !== '13')) {
    // Spreads the walkers over their routes by number, but never takes the last point: 07 asks for
    // 1 + 3 = 4 and gets 3 if the path has five points. A path needs at least two.
    const path = routeToMaster(id, seatOf(PEOPLE[id]!));
    const [x, y] = path[Math.min(path.length - 2, 1 + (Number(id) % 4))]!;
    const step = ['', 'steps/'][Number(id) % 3 ? 1 : 0]!;
    const input = await sharp(join(PAGE, `assets/agents/${step}${id}${step ? '_a' : ''}.png`))
      .resize({ height: 62, kernel: 'nearest' })
      .toBuffer({ resolveWithObject: true });
    const shadow = Buffer.from(
      '<svg width="26" height="8"><ellipse cx="13" cy="4" rx="13" ry="4" opacity=".22"/></svg>',
    );
    layers.push({ input: shadow, left: Math.round(x - 13), top: Math.round(y - 4) });
    layers.push({ input: input.data, left: Math.round(x - input.info.width / 2), top: Math.round(y - 62) });
  }
/**
 * Rendered to a buffer first, because sharp would otherwise apply the crop below before it adds
 * the layers.
 */
let picture = sharp(await sharp(join(PAGE, 'assets/plate.webp')).composite(layers).png().toBuffer());
const part = wishes.find((w) => w.includes(','));
if (part) {
  const [left, top, width, height, scale = 1] = part.split(',').map(Number) as [
    number,
    number,
    number,
    number,
    number?,
  ];
  // `100,50,300,200,2` cuts out 300 × 200 pixels and enlarges them to 600 × 400; the height
  // follows from the width.
  picture = sharp(await picture.extract({ left, top, width, height }).toBuffer()).resize(
    width * scale,
    undefined,
    { kernel: 'nearest' },
  );
}
await picture.png().toFile(out!);
