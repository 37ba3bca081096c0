/*
 * Furnishes the workshop with a row of storage along the back wall, two work tables, machines and
 * parcels. All positions are map pixels set by hand, and no seat of an agent is looked up here.
 */
import { serverRack } from '../furniture/machines.js';
import { conveyor, laserCutter, printerBench } from '../furniture/making.js';
import * as on from '../furniture/on_desk.js';
import * as wall from '../furniture/on_wall.js';
import * as posters from '../furniture/posters.js';
import { put, type Placed } from '../furniture/piece.js';
import { snakePlant } from '../furniture/plants.js';
import { stool, table } from '../furniture/seating.js';
import { boxesIn, cabinet, parcels, shelf, spoolsIn } from '../furniture/storage.js';

/**
 * Only the tool board, the blueprint and the clock depend on this line; the shelf and cabinets
 * below them have their own y.
 */
const BACK = 612;
/**
 * The clock passes 44 and hangs slightly lower than the other two.
 */
const hang = (thing: wall.Hung, x: number, up = 46): Placed => wall.hang(thing, x, BACK, up);

/**
 * The stools have larger y values than their tables, 676 against 654 and 866 against 842, so they
 * are drawn in front. The shelf and the laser cutter share y 838, and there the order of this list
 * decides, though they are too far apart to touch. Anything added here also closes the floor below
 * it for people, unless its piece is passable.
 */
export const WORKSHOP: Placed[] = [
  hang(wall.toolBoard(84), 1262),
  hang(wall.framed(40, 28, posters.blueprint), 1354),
  hang(wall.clock, 1402, 44),
  put(shelf(92, 3, [spoolsIn], 'steel'), 1156, 632),
  put(cabinet(34, 24, 'red', 1, 3), 1422, 634),
  put(serverRack(), 1460, 630),
  put(
    table({
      w: 150,
      d: 24,
      h: 18,
      wood: 'oak',
      on: [
        [on.model('red', 'rocket'), 8, 14],
        [on.calculator, 26, 16],
        [on.pens, 42, 10],
        [on.model('sky', 'boat'), 56, 16],
        [on.papers(2), 76, 18],
        [on.deskLamp('red'), 104, 10],
        [on.model('gold', 'gear'), 126, 14],
      ],
    }),
    1264,
    654,
  ),
  put(stool('teal'), 1324, 676),
  put(
    printerBench([
      ['orange', 'sky'],
      ['steel', 'pink'],
      ['teal', 'gold'],
      ['orange', 'leaf'],
      ['steel', 'red'],
      ['violet', 'glow'],
    ]),
    1188,
    752,
  ),
  put(laserCutter(), 1162, 838),
  put(
    table({
      w: 120,
      d: 30,
      h: 18,
      wood: 'oak',
      on: [
        [on.papers(2), 8, 18],
        [on.model('pink', 'cat'), 42, 12],
        [on.model('leaf', 'vase'), 58, 20],
        [on.envelopes, 92, 20],
      ],
    }),
    1264,
    842,
  ),
  put(stool('red'), 1290, 866),
  put(shelf(72, 3, [boxesIn], 'oak'), 1412, 838),
  put(conveyor(230), 1252, 930),
  put(parcels(3), 1206, 930),
  put(parcels(2), 1160, 972),
  put(parcels(3), 1444, 972),
  put(snakePlant('red'), 1420, 972),
];
