import { laserCutter, onStand, printer3d, serverRack } from '../furniture/machines.js';
import * as on from '../furniture/on_desk.js';
import * as wall from '../furniture/on_wall.js';
import { put, type Placed } from '../furniture/piece.js';
import { table } from '../furniture/seating.js';
import { boxesIn, parcels, shelf, spoolsIn } from '../furniture/storage.js';

const BACK = 612;
const hang = (thing: wall.Hung, x: number, up = 46): Placed => wall.hang(thing, x, BACK, up);

/** Where the prints are made and packed. */
export const WORKSHOP: Placed[] = [
  hang(wall.toolBoard(84), 1262),
  hang(wall.framed(50, 28, wall.blueprint), 1360),
  put(shelf(84, 3, [spoolsIn], 'steel'), 1160, 632),
  put(serverRack(), 1458, 630),
  put(
    table({
      w: 150,
      d: 24,
      h: 18,
      wood: 'oak',
      on: [
        [on.model('red', 'rocket'), 6, 14],
        [on.calculator, 24, 16],
        [on.pens, 40, 10],
        [on.model('sky', 'cat'), 54, 16],
        [on.papers(2), 74, 18],
        [on.deskLamp('red'), 104, 10],
        [on.model('gold', 'vase'), 124, 14],
      ],
    }),
    1268,
    652,
  ),
  ...[0, 1, 2, 3, 4].map((i) =>
    put(
      onStand(
        printer3d(
          (['orange', 'steel', 'teal', 'orange', 'steel'] as const)[i],
          (['sky', 'pink', 'gold', 'leaf', 'red'] as const)[i],
        ),
        44,
        'navy',
      ),
      1200 + i * 54,
      764,
    ),
  ),
  put(
    table({
      w: 130,
      d: 34,
      h: 18,
      wood: 'oak',
      on: [
        [on.papers(2), 10, 18],
        [on.model('pink', 'boat'), 50, 14],
        [on.model('leaf', 'gear'), 70, 22],
        [on.envelopes, 96, 20],
      ],
    }),
    1270,
    878,
  ),
  put(laserCutter(), 1166, 876),
  put(parcels(3), 1430, 862),
  put(parcels(3), 1440, 910),
  put(parcels(2), 1360, 968),
  put(shelf(60, 3, [boxesIn], 'oak'), 1200, 972),
  put(parcels(3), 1436, 968),
];
