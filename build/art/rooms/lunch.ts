/*
 * Lays out the lunch room as one flat list of placed pieces, with coordinates in pixels of the
 * whole map and not of the room. Things on the wall go through the local `hang`, which fills in
 * this room's wall line, while furniture goes through `put` with its own x and y. Tables and the
 * counter receive the things that stand on them as offsets, so the dishes move along with their
 * table. The scene later joins this list with those of the other rooms and sorts everything by y.
 */
import * as food from '../furniture/kitchen.js';
import { tableTennis, vending, waterCooler, floorLamp } from '../furniture/machines.js';
import * as on from '../furniture/on_desk.js';
import * as wall from '../furniture/on_wall.js';
import * as posters from '../furniture/posters.js';
import { put, type Placed } from '../furniture/piece.js';
import { ficus, monstera, planter } from '../furniture/plants.js';
import { chair, roundTable, sideSofa, sofa, stool, table } from '../furniture/seating.js';

/**
 * The y that `hang` passes on for the back wall. The furniture below has y values of its own, so a
 * change here moves the things on the wall alone.
 */
const BACK = 808;
/**
 * `up` runs from 42 for the clock to 55 for the bunting in this list.
 */
const hang = (thing: wall.Hung, x: number, up = 50): Placed => wall.hang(thing, x, BACK, up);

/**
 * A piece with a larger y is drawn later and can cover one with a smaller y. At the red chairs'
 * table, the front chairs (892) come before the table (934) and the back chairs (958) after it, so
 * keep y values in that order when you move the group. Pieces with the same y, such as the counter
 * and the teal ficus at 826, keep the order of this list.
 */
export const LUNCH: Placed[] = [
  // Kitchen corner
  put(food.fridge('red'), 56, 824),
  hang(food.cupboards(104, 'teal'), 94, 54),
  hang(food.cupShelf(70), 208, 46),
  put(
    food.counter(206, 'teal', [
      [food.microwave, 6],
      [food.sink, 46],
      [food.hob, 86],
      [food.fruit, 126],
      [food.coffeeMachine, 152],
      [on.mug('red'), 180],
      [on.mug('sky'), 190],
    ]),
    92,
    826,
  ),
  hang(wall.framed(44, 26, posters.landscape), 318, 43),
  hang(wall.clock, 376, 42),
  put(monstera('gold'), 306, 824),
  put(ficus('brick'), 396, 826),
  hang(wall.framed(34, 26, posters.abstract('orange', 'teal', 'red')), 428, 43),
  hang(wall.framed(60, 26, posters.tags), 500, 43),
  hang(wall.framed(36, 26, posters.heart), 590, 43),
  put(ficus('teal'), 690, 826),
  hang(wall.framed(50, 27, posters.worldMap), 790, 43),
  hang(wall.framed(34, 26, posters.abstract('pink', 'sky', 'navy')), 870, 43),
  hang(wall.bunting(396), 312, 55),
  hang(wall.bunting(180), 770, 55),
  // Kitchen table
  put(chair('red', 'front'), 118, 892),
  put(chair('red', 'front'), 168, 892),
  put(
    table({
      w: 110,
      d: 30,
      wood: 'oak',
      on: [
        [food.fruit, 46, 18],
        [food.plate('orange'), 12, 18],
        [food.glass, 34, 12],
        [food.plate('leaf'), 74, 18],
        [food.glass, 95, 14],
      ],
    }),
    98,
    934,
  ),
  put(chair('red', 'back'), 118, 958),
  put(chair('red', 'back'), 168, 958),
  // Agent 14 eats here
  put(chair('navy', 'front'), 453, 872),
  put(
    table({
      w: 124,
      d: 30,
      on: [
        [food.plate('red'), 52, 12],
        [food.glass, 74, 10],
        [food.bottle, 14, 10],
        [food.cake, 92, 18],
      ],
    }),
    402,
    923,
  ),
  put(chair('navy', 'back'), 420, 950),
  put(chair('navy', 'back'), 484, 950),
  put(
    roundTable(27, 'paper', [
      [food.plate('gold'), 18, 16],
      [food.glass, 38, 18],
    ]),
    610,
    924,
  ),
  put(chair('gold', 'right'), 588, 914),
  put(chair('gold', 'left'), 666, 914),
  // Agents 15 and 16 chat here
  put(stool('red'), 834, 902),
  put(stool('red'), 938, 901),
  put(
    roundTable(
      26,
      'oak',
      [
        [food.glass, 10, 14],
        [food.plate('pink'), 18, 22],
        [food.glass, 38, 14],
      ],
      26,
    ),
    876,
    904,
  ),
  put(sofa(84, 'orange', 'teal'), 988, 846),
  put(vending('red'), 1098, 828),
  put(waterCooler(), 972, 826),
  put(floorLamp('gold'), 1080, 838),
  put(
    table({
      w: 60,
      d: 20,
      h: 10,
      wood: 'walnut',
      on: [
        [on.papers(2), 8, 14],
        [on.mug('gold'), 36, 12],
      ],
    }),
    1002,
    894,
  ),
  put(sideSofa(40, 'orange', 'left'), 1092, 976),
  put(tableTennis(), 256, 940),
  put(planter(70, 'walnut', 'red'), 560, 978),
  put(planter(80, 'walnut', 'gold'), 840, 978),
  put(planter(70, 'walnut', 'pink'), 1000, 978),
];
