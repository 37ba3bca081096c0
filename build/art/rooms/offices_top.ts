/*
 * Furnishes the upper row of offices, 01 to 05, and offers office 04 in two forms. Offices 01, 02,
 * 03 and 05 go into one list, while the scene picks one of the two forms of office 04 according to
 * the staff. Both forms are built from the same wall things and the same desk style, so a change
 * to those shows up in each. Single desks get their position from the agent's seat through
 * `workplace`; the shared desk and its two chairs are placed by hand.
 */
import { desk, officeChair, type DeskStyle } from '../furniture/desks.js';
import { onStand, printer3d } from '../furniture/making.js';
import * as on from '../furniture/on_desk.js';
import * as wall from '../furniture/on_wall.js';
import * as posters from '../furniture/posters.js';
import { put, type Placed } from '../furniture/piece.js';
import { ficus, monstera, snakePlant } from '../furniture/plants.js';
import { pouf, sideSofa } from '../furniture/seating.js';
import { cabinet, foldersIn, shelf, spoolsIn, treasuresIn } from '../furniture/storage.js';
import { workplace } from './seats.js';

/**
 * The wall line for all five offices of this row, in both forms of office 04.
 */
const BACK = 116;
/**
 * The calendar hangs a little higher, at 54, and the first clock a little lower, at 48; things
 * that pass no `up` hang at 50.
 */
const hang = (thing: wall.Hung, x: number, up = 50): Placed => wall.hang(thing, x, BACK, up);

/** The office of the agent who answers customers. */
const office01: Placed[] = [
  hang(wall.view(44, 30, 'teal'), 66),
  hang(wall.framed(40, 27, posters.chat), 190),
  hang(wall.clock, 130, 48),
  put(
    cabinet(56, 22, 'teal', 2, 2, [
      [on.sprout(), 6],
      [on.photo(), 24],
      [on.books('red', 'gold'), 38],
    ]),
    56,
    134,
  ),
  put(monstera('paper'), 250, 132),
  put(pouf('gold'), 60, 180),
  put(snakePlant('brick'), 58, 222),
  ...workplace('01', 'brick', {
    w: 92,
    drawers: 'right',
    on: [
      [on.phone, 8, 12],
      [on.laptop('steel', 'teal'), 34, 15],
      [on.mug('gold'), 60, 10],
      [on.envelopes, 70, 18],
    ],
  }),
];

/** The office of the agent who writes quotes. */
const office02: Placed[] = [
  hang(wall.framed(42, 27, posters.blueprint), 290),
  hang(wall.view(44, 30, 'navy'), 432),
  hang(wall.framed(24, 24, posters.bars), 344, 49),
  put(shelf(44, 3, [foldersIn], 'oak'), 446, 130),
  put(snakePlant('paper'), 286, 130),
  put(
    cabinet(40, 18, 'oak', 1, 2, [
      [on.papers(2), 4],
      [on.calculator, 26],
    ]),
    449,
    186,
  ),
  ...workplace('02', 'red', {
    w: 92,
    wood: 'walnut',
    drawers: 'both',
    on: [
      [on.calculator, 10, 14],
      [on.papers(3), 22, 19],
      [on.laptop(), 48, 15],
      [on.deskLamp('leaf'), 76, 10],
    ],
  }),
];

/** The office of the agent who keeps the calendar. */
const office03: Placed[] = [
  hang(wall.framed(56, 36, posters.calendar), 512, 54),
  hang(wall.clock, 578, 50),
  hang(wall.view(36, 30, 'gold'), 660),
  put(
    cabinet(52, 20, 'navy', 2, 2, [
      [on.trophy, 4],
      [on.books('sky', 'red', 'gold'), 18],
      [on.cactus, 40],
    ]),
    506,
    134,
  ),
  put(ficus('navy'), 690, 132),
  put(pouf('red'), 512, 190),
  ...workplace(
    '03',
    'navy',
    {
      w: 82,
      drawers: 'left',
      on: [
        [on.pens, 6, 10],
        [on.laptop('steel', 'gold'), 30, 15],
        [on.papers(2), 56, 20],
        [on.mug('sky'), 72, 9],
      ],
    },
    -4,
  ),
];

/**
 * Used by both forms of office 04, so the wall stays the same when the staff changes. The scene
 * takes only one form at a time, so these things are never painted twice.
 */
const modelsWall: Placed[] = [
  hang(wall.wallShelf(44, 4, 'paper'), 726, 44),
  hang(wall.framed(34, 25, posters.abstract('glow', 'pink', 'gold')), 778, 50),
  hang(wall.view(44, 30, 'violet'), 866),
];

/**
 * The shared form spreads this style and replaces only w and `on`: 142 instead of 92, with other
 * things on top. It keeps wood, panel and drawers. A new property added here therefore reaches the
 * long desk too, unless it is overridden there. The long desk covers x from 773 to 915, and its
 * chairs have y values of 167 and 168 against the desk's 196, so the desk is drawn in front of
 * them.
 */
const designDesk: DeskStyle = {
  w: 92,
  wood: 'paper',
  panel: 'violet',
  drawers: 'none',
  on: [
    [on.model('glow', 'rocket'), 6, 14],
    [on.model('orange', 'cat'), 17, 17],
    [on.keyboard, 34, 12],
    [on.monitor(26, 'violet'), 64, 16],
  ],
};

/** The 3D designer's office, while the picture agent isn't hired (see OFFICE_04_SHARED). */
const office04: Placed[] = [
  ...modelsWall,
  put(shelf(46, 2, [spoolsIn], 'paper'), 880, 130),
  put(onStand(printer3d('orange', 'glow'), 36, 'violet'), 888, 190),
  ...workplace('04', 'teal', designDesk),
];

/**
 * Office 04 while the picture agent shares it: there is one long desk, and agent 04 sits a little further to the
 * left.
 */
export const OFFICE_04_SHARED: Placed[] = [
  ...modelsWall,
  put(shelf(46, 2, [spoolsIn], 'paper'), 880, 130),
  put(officeChair('teal'), 794, 167),
  put(officeChair('navy'), 863, 168),
  put(
    desk({
      ...designDesk,
      w: 142,
      on: [
        [on.model('glow', 'vase'), 4, 14],
        [on.keyboard, 28, 12],
        [on.monitor(26, 'violet'), 55, 16],
        [on.papers(3), 92, 18],
        [on.pens, 122, 9],
        [on.mug('red'), 132, 16],
      ],
    }),
    773,
    196,
  ),
];

/** The office of the agent who asks customers for reviews. */
const office05: Placed[] = [
  hang(wall.framed(50, 24, posters.stars, 'gold'), 946, 50),
  hang(wall.framed(24, 24, posters.heart, 'paper'), 1004, 50),
  hang(wall.view(48, 30, 'pink'), 1078),
  put(shelf(46, 2, [treasuresIn], 'paper'), 1092, 130),
  put(sideSofa(34, 'pink', 'left'), 1104, 212),
  put(monstera('pink', 0.8), 942, 130),
  ...workplace('05', 'lilac', {
    w: 88,
    wood: 'paper',
    panel: 'pink',
    drawers: 'left',
    on: [
      [on.trophy, 8, 10],
      [on.laptop('pink', 'paper'), 32, 15],
      [on.mug('pink'), 58, 12],
      [on.sprout('gold'), 72, 10],
    ],
  }),
];

/**
 * Leaves out office 04 on purpose of the choice made in the scene: adding it here would paint it
 * together with the shared form. In office 03, the last argument of `workplace`, -4, shifts only
 * the desk; with w 82 it starts 41 + 4 = 45 to the left of the seat, and the chair stays behind
 * the agent.
 */
export const TOP_OFFICES: Placed[] = [...office01, ...office02, ...office03, ...office05];
/**
 * The counterpart of OFFICE_04_SHARED for a single desk. Its desk follows the seat of agent 04,
 * whereas the shared form has fixed coordinates and must be adjusted by hand if that seat moves.
 */
export const OFFICE_04: Placed[] = office04;
