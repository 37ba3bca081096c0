/*
 * Lays out the floors and walls of the whole building in map pixels. Plain tables describe the
 * floors and the walls from left to right, and wallAcross and wallAlong turn the wall data into
 * placed pieces. The same coordinates return in several tables, so a door that moves must move in
 * its sill, in the gap of its wall and, in the upper row, in its number plate.
 */
import { hang, plate } from '../furniture/on_wall.js';
import type { Placed } from '../furniture/piece.js';
import { wallAcross, wallAlong, type Floor, type Wall } from './structure.js';

/** Half the width of a door in pixels. */
const DOOR = 20;
/**
 * Returns the gap for a door by its middle: door(163) is [143, 183], exactly as wide as the sill
 * below it.
 */
const door = (x: number): [number, number] => [x - DOOR, x + DOOR];

/** The strips of wood on the floor under the doors. */
const SILLS: Floor[] = [
  ...[163, 386, 607, 821, 1033].map((x) => ({ x0: x - DOOR, x1: x + DOOR, y0: 250, y1: 258 })),
  ...[163, 385, 607, 823, 1034].map((x) => ({ x0: x - DOOR, x1: x + DOOR, y0: 562, y1: 570 })),
  { x0: 720, x1: 766, y0: 562, y1: 570 },
  { x0: 720, x1: 766, y0: 800, y1: 808 },
  { x0: 1140, x1: 1148, y0: 354, y1: 426 },
  { x0: 1140, x1: 1148, y0: 870, y1: 950 },
].map((strip) => ({ ...strip, kind: 'boards', color: 'walnut' }));

/**
 * Ordered from the ground up. The grass spans the whole map and neighbouring areas overlap by a
 * few rows, so later entries have to cover earlier ones. The sills come last, because they lie
 * where a room and the corridor overlap, such as rows 250 to 258.
 */
export const FLOORS: Floor[] = [
  { x0: 0, y0: 0, x1: 1536, y1: 1024, kind: 'grass', color: 'grass' },
  { x0: 0, y0: 440, x1: 48, y1: 520, kind: 'paving', color: 'stone' },
  { x0: 48, y0: 250, x1: 1144, y1: 570, kind: 'tiles', color: 'paper', second: 'plaster' },
  { x0: 48, y0: 110, x1: 275, y1: 258, kind: 'planks', color: 'oak' },
  { x0: 275, y0: 110, x1: 497, y1: 258, kind: 'carpet', color: 'steel' },
  { x0: 497, y0: 110, x1: 715, y1: 258, kind: 'planks', color: 'brick' },
  { x0: 715, y0: 110, x1: 934, y1: 258, kind: 'carpet', color: 'lilac' },
  { x0: 934, y0: 110, x1: 1144, y1: 258, kind: 'planks', color: 'oak' },
  { x0: 48, y0: 565, x1: 275, y1: 808, kind: 'planks', color: 'brick' },
  { x0: 275, y0: 565, x1: 497, y1: 808, kind: 'planks', color: 'oak' },
  { x0: 497, y0: 565, x1: 716, y1: 808, kind: 'parquet', color: 'walnut' },
  { x0: 716, y0: 560, x1: 770, y1: 820, kind: 'tiles', color: 'paper', second: 'plaster' },
  { x0: 770, y0: 565, x1: 934, y1: 808, kind: 'carpet', color: 'mint' },
  { x0: 934, y0: 565, x1: 1144, y1: 808, kind: 'planks', color: 'oak' },
  { x0: 48, y0: 800, x1: 1144, y1: 992, kind: 'tiles', color: 'mint', second: 'paper' },
  { x0: 1144, y0: 110, x1: 1496, y1: 612, kind: 'parquet', color: 'oak' },
  { x0: 1144, y0: 604, x1: 1496, y1: 992, kind: 'slabs', color: 'steel' },
  ...SILLS,
];

/**
 * The foot and the height shared by all sections of one long wall. Each section has its own
 * colours, but they have to line up.
 */
const BACK = { y: 116, h: 58 };
const INNER = { y: 570, h: 50 };
const LUNCH = { y: 808, h: 56 };

/**
 * Sections of a row meet at the same x, such as 275, where one room ends and the next begins. The
 * passage from 720 to 766 isn't a gap in a section: the walls stop on both sides of it, and `ends`
 * marks the open end.
 */
const ACROSS: Wall[] = [
  { ...BACK, x0: 44, x1: 275, color: 'mint', panel: 'oak' },
  { ...BACK, x0: 275, x1: 497, color: 'plaster', panel: 'walnut' },
  { ...BACK, x0: 497, x1: 715, color: 'sky', panel: 'oak' },
  { ...BACK, x0: 715, x1: 934, color: 'lilac', panel: 'violet' },
  { ...BACK, x0: 934, x1: 1144, color: 'pink', panel: 'paper' },
  { ...BACK, x0: 1144, x1: 1500, color: 'teal', panel: 'walnut' },
  {
    x0: 44,
    x1: 1144,
    y: 258,
    h: 32,
    color: 'paper',
    panel: 'oak',
    glass: true,
    gaps: [163, 386, 607, 821, 1033].map(door),
  },
  { ...INNER, x0: 44, x1: 275, color: 'violet', panel: 'navy', gaps: [door(163)] },
  { ...INNER, x0: 275, x1: 497, color: 'orange', panel: 'oak', gaps: [door(385)] },
  { ...INNER, x0: 497, x1: 720, color: 'leaf', panel: 'walnut', gaps: [door(607)], ends: 'right' },
  { ...INNER, x0: 766, x1: 934, color: 'mint', panel: 'oak', gaps: [door(823)], ends: 'left' },
  { ...INNER, x0: 934, x1: 1144, color: 'gold', panel: 'red', gaps: [door(1034)] },
  { ...LUNCH, x0: 44, x1: 720, color: 'plaster', panel: 'teal', ends: 'right' },
  { ...LUNCH, x0: 766, x1: 1144, color: 'plaster', panel: 'teal', ends: 'left' },
  { x0: 1144, x1: 1500, y: 612, h: 56, color: 'steel', panel: 'navy' },
  { x0: 44, x1: 1500, y: 992, h: 14, color: 'brick', panel: 'brick' },
];

const LOW = 34;

/**
 * Openings arise here by splitting a wall: 440 to 520 at x = 44 is the entrance with the paving,
 * and 354 to 426 and 870 to 950 at x = 1140 match two of the sills.
 */
const ALONG: Placed[] = [
  wallAlong(44, 116, 440, LOW),
  wallAlong(44, 520, 992, LOW),
  ...[271, 493, 711, 930].map((x) => wallAlong(x, 116, 250, LOW)),
  ...[271, 493, 712, 766, 930].map((x) => wallAlong(x, 570, 800, LOW)),
  wallAlong(1140, 116, 354, LOW),
  wallAlong(1140, 426, 870, LOW),
  wallAlong(1140, 950, 992, LOW),
  wallAlong(1492, 116, 992, LOW),
];

/**
 * The plate hangs 5 pixels to the right of the door: 163 + 20 + 5 = 188 for room 01.
 */
const NUMBERS: Placed[] = Object.entries({ '01': 163, '02': 386, '03': 607, '04': 821, '05': 1033 }).map(
  ([id, x]) => hang(plate(id), x + DOOR + 5, 258, 27),
);

/**
 * A wall across can yield several pieces, hence flatMap, whereas each wall along is a single one.
 */
export const WALLS: Placed[] = [...ACROSS.flatMap(wallAcross), ...ALONG, ...NUMBERS];
