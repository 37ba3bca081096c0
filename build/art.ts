// Paints every picture of the office page. The same code always writes the same bytes. To change something, edit its
// data: colors in art/paint/palette.ts, people in art/people/cast.ts, furniture and its places in art/rooms/.
import { join } from 'node:path';
import { BASE_IDS } from '../src/office/core/desks.js';
import { SPRITES, type SheetName } from '../src/office/core/sprites.js';
import { paintIcon, paintTray, paintTrayTemplate } from './art/icon.js';
import { Canvas } from './art/paint/canvas.js';
import { CAST } from './art/people/cast.js';
import { HEIGHT, paintStanding, type Step } from './art/people/figure.js';
import { front17, front18, seat17, seat18 } from './art/people/hires.js';
import { paintRobot } from './art/people/robot.js';
import { cutOuts } from './art/people/seated.js';
import { paintSheet } from './art/people/sheets.js';
import { save } from './art/picture.js';
import { paintRoom } from './art/scene.js';

const ROOT = join(import.meta.dirname, '..');
const PAGE = join(ROOT, 'src/office/page');
const ASSETS = join(PAGE, 'assets');

/**
 * The part of the office map that shows Office 04, in pixels. Its picture with the second desk is laid over the map
 * there.
 */
const SHARED_04 = { x: 741, y: 46, w: 189, h: 172 };
/** How much larger people are drawn beside their names than in the office. */
const PORTRAIT = 4;

function standing(id: string, step: Step): Canvas {
  const c = Canvas.of(44, HEIGHT);
  paintStanding(c.at(22, HEIGHT), CAST[id]!, step);
  return c;
}

const room = paintRoom('founders');
await save(room, join(ASSETS, 'plate.webp'));
const shared = paintRoom('hired').crop(SHARED_04.x, SHARED_04.y, SHARED_04.w, SHARED_04.h);
await save(shared, join(ASSETS, 'hire/o4_plate.png'));

for (const id of [...BASE_IDS, '13m', '17', '18']) {
  await save(standing(id, 'none'), join(ASSETS, `agents/${id}.png`), PORTRAIT);
  if (id === '17' || id === '18') continue;
  await save(standing(id, 'left'), join(ASSETS, `agents/steps/${id}_a.png`), PORTRAIT);
  await save(standing(id, 'right'), join(ASSETS, `agents/steps/${id}_b.png`), PORTRAIT);
}
for (const id of [...BASE_IDS, '13m', 'mascot']) {
  const { head, body } = cutOuts(id === '13m' ? '13' : id, id);
  await save(head, join(ASSETS, `people/${id}_head.png`));
  await save(body, join(ASSETS, `people/${id}_body.png`));
}

await save(seat17(), join(ASSETS, 'hire/17_seat.png'));
await save(front17(), join(ASSETS, 'hire/o4_front.png'));
await save(seat18(), join(ASSETS, 'hire/18_seat.png'));
await save(front18(), join(ASSETS, 'hire/18_front.png'));
for (const [id, sheets] of Object.entries(SPRITES))
  for (const [name, sheet] of Object.entries(sheets))
    await save(paintSheet(CAST[id]!, name as SheetName, sheet), join(PAGE, sheet.file));

const robot = Canvas.of(48, 56);
paintRobot(robot.at(22, 55));
await save(robot, join(ASSETS, 'doduz.png'), PORTRAIT);
await save(paintIcon(), join(ASSETS, 'icon.png'), 8);
await save(paintTray(), join(ROOT, 'build/tray.png'), 2);
await save(paintTrayTemplate(), join(ROOT, 'build/trayTemplate.png'));
await save(paintTrayTemplate(), join(ROOT, 'build/trayTemplate@2x.png'), 2);
