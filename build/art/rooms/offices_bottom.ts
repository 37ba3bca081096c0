/*
 * Furnishes the five offices of the lower row, 06 to 10, each as a list of its own, and joins them
 * into one list for the scene. In each office, the wall things, shelves and plants have fixed map
 * coordinates, but the agent's chair and desk come from `workplace`, which looks up the agent by
 * the id string and works out the position from the seat. Moving an agent's seat therefore moves
 * the chair and desk, while the rest of the room stays where it is.
 */
import { camera, floorLamp, globe, ringLight } from '../furniture/machines.js';
import * as on from '../furniture/on_desk.js';
import * as wall from '../furniture/on_wall.js';
import * as posters from '../furniture/posters.js';
import { put, type Placed } from '../furniture/piece.js';
import { ficus, monstera, planter, snakePlant } from '../furniture/plants.js';
import { backChair, pouf, sideSofa, sofa, table } from '../furniture/seating.js';
import {
  booksIn,
  boxesIn,
  cabinet,
  foldersIn,
  parcels,
  safe,
  shelf,
  treasuresIn,
} from '../furniture/storage.js';
import { workplace } from './seats.js';

/**
 * The wall line of the whole row. The five offices share it, so a change moves the wall things of
 * all of them, but neither the furniture nor the desks.
 */
const INNER = 570;
/**
 * The default of 43 suits most of the pictures, which is why many calls below leave it out. The
 * desks below leave out d and h in the same way, and `workplace` then counts with 24 and 20: a
 * desk's y is 44 below the lower edge of the agent's figure. Its x is the seat's x less half of w,
 * so the desk of office 06, with w 90, starts 45 to the left of the seat.
 */
const hang = (thing: wall.Hung, x: number, up = 43): Placed => wall.hang(thing, x, INNER, up);

/** The social media agent's office. */
const office06: Placed[] = [
  hang(wall.framed(34, 24, posters.megaphone), 64),
  hang(wall.framed(30, 26, posters.heart, 'gold'), 106),
  hang(wall.framed(50, 24, posters.chat, 'raven'), 204),
  put(ringLight(), 60, 622),
  put(camera(), 88, 640),
  put(monstera('gold'), 246, 592),
  put(pouf('pink'), 236, 660),
  put(planter(44, 'navy', 'pink'), 60, 738),
  put(sofa(74, 'pink', 'gold'), 186, 742),
  ...workplace('06', 'teal', {
    w: 90,
    wood: 'paper',
    panel: 'violet',
    drawers: 'right',
    on: [
      [on.mug('pink'), 8, 10],
      [on.laptop('pink', 'gold'), 34, 15],
      [on.photo('gold'), 62, 10],
      [on.cactus, 78, 14],
    ],
  }),
];

/** The mail agent's office. */
const office07: Placed[] = [
  hang(wall.pigeonholes(6, 3), 288, 44),
  hang(wall.framed(34, 25, posters.letters), 414),
  hang(wall.clock, 458, 42),
  put(cabinet(36, 20, 'navy', 1, 2, [[on.envelopes, 8]]), 452, 596),
  put(parcels(3), 288, 604),
  put(snakePlant('teal'), 286, 668),
  put(backChair('sky'), 376, 720),
  put(ficus('paper'), 466, 736),
  put(parcels(2), 290, 742),
  ...workplace('07', 'brick', {
    w: 94,
    drawers: 'both',
    on: [
      [on.envelopes, 6, 15],
      [on.laptop('steel', 'red'), 36, 15],
      [on.papers(2), 62, 19],
      [on.mug('teal'), 82, 9],
    ],
  }),
];

/** The research agent's office. */
const office08: Placed[] = [
  hang(wall.framed(60, 34, posters.worldMap), 514, 46),
  hang(wall.wallShelf(62, 8, 'oak'), 640, 40),
  put(shelf(50, 3, [booksIn], 'oak'), 656, 596),
  put(globe(), 512, 606),
  put(shelf(44, 3, [treasuresIn, booksIn], 'oak'), 502, 680),
  put(sideSofa(36, 'brick', 'left'), 676, 734),
  put(floorLamp('gold'), 652, 722),
  put(snakePlant('brick'), 508, 738),
  ...workplace('08', 'red', {
    w: 94,
    wood: 'walnut',
    drawers: 'both',
    on: [
      [on.books('red', 'teal', 'gold', 'navy'), 4, 12],
      [on.papers(2), 24, 20],
      [on.laptop(), 44, 15],
      [on.deskLamp('leaf'), 72, 9],
      [on.mug('leaf'), 85, 18],
    ],
  }),
];

/** The bookkeeper's office. */
const office09: Placed[] = [
  hang(wall.clock, 781, 42),
  hang(wall.framed(38, 25, posters.bars, 'raven'), 850, 43),
  hang(wall.framed(34, 25, posters.curve, 'raven'), 894, 43),
  put(safe(), 896, 596),
  put(shelf(26, 2, [foldersIn], 'oak'), 776, 594),
  put(
    cabinet(40, 20, 'teal', 1, 2, [
      [on.coins, 4],
      [on.sprout('gold'), 26],
    ]),
    782,
    742,
  ),
  put(monstera('navy', 0.85), 904, 738),
  ...workplace('09', 'orange', {
    w: 86,
    drawers: 'left',
    on: [
      [on.coins, 4, 16],
      [on.calculator, 24, 18],
      [on.laptop('steel', 'pink'), 38, 15],
      [on.papers(2), 62, 19],
      [on.mug('violet'), 78, 9],
    ],
  }),
];

/** The office of the agent who writes product listings. */
const office10: Placed[] = [
  hang(wall.framed(58, 34, posters.tags), 946, 46),
  hang(wall.framed(36, 26, posters.abstract('red', 'sky', 'gold')), 1066),
  hang(wall.framed(24, 22, posters.stars), 1110),
  put(shelf(48, 2, [boxesIn], 'oak'), 1086, 596),
  put(ficus('red'), 944, 604),
  put(
    table({
      w: 46,
      d: 16,
      h: 14,
      on: [
        [on.model('red', 'boat'), 4, 12],
        [on.model('sky', 'gear'), 17, 9],
        [on.model('gold', 'rocket'), 30, 12],
      ],
    }),
    946,
    736,
  ),
  put(sideSofa(36, 'red', 'left'), 1102, 738),
  put(planter(30, 'brick', 'gold'), 1066, 738),
  ...workplace('10', 'navy', {
    w: 92,
    drawers: 'right',
    on: [
      [on.books('orange', 'sky'), 4, 10],
      [on.laptop('steel', 'leaf'), 35, 15],
      [on.model('red', 'cat'), 62, 14],
      [on.pens, 78, 10],
    ],
  }),
];

/**
 * An office has to be spread in here to be painted and to block the floor, because the scene sees
 * only this list. The order runs from left to right on the map, but it decides only which of two
 * pieces with the same y is drawn first, since the scene sorts by y. Unlike office 04 in the upper
 * row, these offices look the same for both values of Staff.
 */
export const BOTTOM_OFFICES: Placed[] = [...office06, ...office07, ...office08, ...office09, ...office10];
