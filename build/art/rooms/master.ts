/*
 * Furnishes the Master Office: a desk for agent 13, a sofa corner and a meeting table, all in map
 * pixels. The desk and its chair get no coordinates here, because `workplace` derives them from
 * the agent's seat and returns both pieces, which is why its result is spread into the list.
 * Everything else is placed by hand.
 */
import { aquarium, floorLamp, globe, whiteboard } from '../furniture/machines.js';
import * as on from '../furniture/on_desk.js';
import * as wall from '../furniture/on_wall.js';
import { put, type Placed } from '../furniture/piece.js';
import { dogBasket } from '../furniture/pets.js';
import { ficus, monstera, snakePlant } from '../furniture/plants.js';
import { chair, roundTable, sideSofa, sofa, table } from '../furniture/seating.js';
import { booksIn, cabinet, shelf, treasuresIn } from '../furniture/storage.js';
import { workplace } from './seats.js';

/**
 * The same value as in the upper row of offices, but a separate constant, so the two must be
 * changed together if the walls are to stay level.
 */
const BACK = 116;
/**
 * Only x and `up` differ between the things on this wall.
 */
const hang = (thing: wall.Hung, x: number, up = 52): Placed => wall.hang(thing, x, BACK, up);

/**
 * Exported apart from the room's list, but its position, 1300 and 525, is set in MASTER. The
 * offsets of the things on top must stay within w and d, so a smaller table needs new offsets too.
 */
export const MEETING_TABLE = table({
  w: 112,
  d: 56,
  h: 18,
  wood: 'walnut',
  on: [
    [on.papers(2), 10, 20],
    [on.mug('gold'), 34, 14],
    [on.laptop(), 76, 36],
    [on.papers(1), 18, 46],
    [on.sprout('gold'), 52, 30],
    [on.mug('red'), 94, 20],
  ],
});

/**
 * The meeting chairs have y values from 461 to 518 and the table has 525, so the table is drawn
 * over all five. The desk's height of 21 counts as well: `workplace` adds d + h, here 24 + 21 =
 * 45, to find the desk's y, so a higher desk also moves down the map.
 */
export const MASTER: Placed[] = [
  hang(wall.view(86, 36, 'red'), 1238, 54),
  hang(wall.view(86, 36, 'red'), 1346, 54),
  put(shelf(66, 4, [booksIn, treasuresIn], 'walnut'), 1154, 134),
  put(shelf(44, 4, [treasuresIn, booksIn], 'walnut'), 1446, 134),
  put(ficus('gold'), 1224, 132),
  put(monstera('gold'), 1424, 136),
  put(
    cabinet(52, 20, 'walnut', 2, 2, [
      [on.trophy, 4],
      [on.trophy, 18],
      [on.photo('gold'), 34],
    ]),
    1152,
    214,
  ),
  put(globe(), 1160, 262),
  put(aquarium(64), 1420, 224),
  put(snakePlant('gold'), 1156, 326),
  put(floorLamp('gold'), 1472, 300),
  ...workplace('13', 'red', {
    w: 124,
    d: 24,
    h: 21,
    wood: 'walnut',
    drawers: 'both',
    on: [
      [on.deskLamp('gold'), 6, 8],
      [on.books('red', 'navy', 'gold'), 20, 12],
      [on.laptop('steel', 'gold'), 52, 14],
      [on.papers(2), 78, 18],
      [on.photo('gold'), 98, 9],
      [on.mug('navy'), 112, 16],
    ],
  }),
  put(dogBasket('teal'), 1428, 290),
  // Sofas
  put(sofa(120, 'navy', 'gold'), 1302, 380),
  put(sideSofa(44, 'navy', 'right'), 1256, 420),
  put(sideSofa(44, 'navy', 'left'), 1440, 420),
  put(
    table({
      w: 70,
      d: 20,
      h: 9,
      wood: 'oak',
      on: [
        [on.papers(1), 8, 14],
        [on.cactus, 30, 12],
        [on.mug('sky'), 52, 14],
      ],
    }),
    1326,
    408,
  ),
  // Meeting
  put(chair('navy', 'front'), 1336, 461),
  put(chair('navy', 'right'), 1276, 486),
  put(chair('navy', 'right'), 1276, 518),
  put(chair('navy', 'left'), 1416, 486),
  put(chair('navy', 'left'), 1416, 518),
  put(MEETING_TABLE, 1300, 525),
  put(whiteboard(), 1164, 470),
  put(sideSofa(34, 'red', 'right'), 1156, 538),
  put(roundTable(14, 'walnut', [[on.mug('gold'), 10, 8]], 12), 1198, 530),
  put(monstera('gold'), 1232, 542),
  put(ficus('gold'), 1464, 540),
  put(
    cabinet(46, 20, 'walnut', 2, 2, [
      [on.sprout('gold'), 6],
      [on.mug('red'), 26],
    ]),
    1444,
    470,
  ),
];
