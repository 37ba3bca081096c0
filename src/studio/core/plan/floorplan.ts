import { isRecord, type Fields } from '../../../base/core/result.js';
import { list } from '../../../base/core/read.js';
import { extractJson } from './answer.js';
import { asText } from '../values.js';
import { ALIASES, FLOORS } from './remodel.js';
import { eachOf, first, num, oneOf, prompt, str, word, type PlanKind } from './rules.js';

type Point = [x: number, y: number];

interface Wall {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
  type: 'interior' | 'exterior';
}

const FIX_TYPES = [
  'bed',
  'sofa',
  'armchair',
  'coffee_table',
  'dining_table',
  'desk',
  'wardrobe',
  'tv_console',
  'toilet',
  'bathtub',
  'shower',
  'vanity',
  'base_cabinets',
  'fridge',
  'range',
  'island',
  'nightstand',
  'shelves',
];
/** Meters. */
const SHORTEST_WALL = 0.05;
const FOOT = 0.3048;

const wall = (x1: number, y1: number, x2: number, y2: number, type: Wall['type'] = 'exterior'): Wall => ({
  x1,
  y1,
  x2,
  y2,
  type,
});

const EXAMPLE = {
  width_m: 10,
  depth_m: 7,
  walls: [
    wall(0, 0, 10, 0),
    wall(10, 0, 10, 7),
    wall(10, 7, 0, 7),
    wall(0, 7, 0, 0),
    wall(5, 0, 5, 4, 'interior'),
    wall(0, 4, 10, 4, 'interior'),
  ],
  doors: [
    { wall: 2, at_m: 7.5, width_m: 0.9 },
    { wall: 5, at_m: 2.5, width_m: 0.8 },
  ],
  windows: [{ wall: 0, at_m: 2.5, width_m: 1.4, sill_m: 0.9, height_m: 1.2 }],
  rooms: [
    {
      label: 'Bedroom',
      polygon: [
        [0, 0],
        [5, 0],
        [5, 4],
        [0, 4],
      ],
      floor: 'wood',
    },
    {
      label: 'Living / Kitchen',
      polygon: [
        [0, 4],
        [10, 4],
        [10, 7],
        [0, 7],
      ],
      floor: 'tile',
    },
  ],
  fixtures: [
    { type: 'bed', room: 0, x: 1.2, y: 1.1, rotation: 0 },
    { type: 'sofa', room: 1, x: 3, y: 6.5, rotation: 180 },
  ],
};

const SYSTEM = prompt(
  'You read architectural floor plans (drawings, sketches or photos of plans) and return the layout as JSON.',
  'Answer with one JSON object only, with no markdown and no text before or after it, in exactly this shape:',
  EXAMPLE,
  [
    'Coordinates are in meters. The origin (0,0) is the top-left corner of the outside of the building; x grows to the right and y grows down, as in the picture.',
    'walls: every wall as a straight center-line segment, with the type "exterior" or "interior". Walls meet exactly at shared end points.',
    'doors and windows: wall is an index into walls; at_m is the distance from the start point (x1,y1) of that wall to the center of the opening.',
    `rooms: label as written on the plan, or a sensible name; polygon is the corners of the room in order; floor is one of: ${FLOORS.join(', ')}.`,
    `fixtures (optional): type is one of: ${FIX_TYPES.join(', ')}; room is an index into rooms.`,
    'x and y are the middle of the fixture where it is drawn. rotation says which way its back is (headboard, backrest, cistern, the side at the wall): 0 up in the picture, 90 right, 180 down, 270 left. Leave these three out only for what is not drawn.',
    'One base_cabinets is 1.8 m long: list a longer row as several, side by side.',
    'Read the dimensions written on the plan when there are any, and keep proportions accurate. At most 120 walls.',
  ],
);

function user({ known_width, width_unit, furnished }: Record<string, unknown>): string {
  const width = num(known_width, 0, 1000, 0);
  const feet = width_unit === 'ft';
  const metres = feet ? ` = ${(width * FOOT).toFixed(2)} m` : '';
  return [
    'The attached picture is a floor plan. Return the JSON layout.',
    width > 0
      ? `The building is ${width} ${feet ? 'ft' : 'm'} wide overall (left to right)${metres}. Scale everything to match.`
      : 'Use the dimensions written on the plan; if there are none, assume a standard interior door is 0.9 m wide.',
    String(furnished) === 'true'
      ? 'Also list the main furniture and fixtures per room in "fixtures".'
      : '"fixtures" can be an empty list.',
  ].join('\n');
}

/**
 * Reads the AI's answer and returns the plan for the recipe. Lengths are in meters, and the origin is the building's
 * top left corner. Values that are undefined, and sizes of 0, are unknown.
 */
function parse(given: unknown) {
  const answer = extractJson(given);
  const { walls, place } = wallsOf(answer.walls);
  if (walls.length < 3)
    throw new Error(
      "The AI couldn't find the walls in that floor plan. Try a sharper picture with clear wall lines.",
    );
  const opening = (entry: Fields, usual: number) => {
    const at = place[Math.round(num(entry.wall, -1, 1e6, -1))];
    if (at === undefined) return undefined;
    const { x1, y1, x2, y2 } = walls[at]!;
    const length = Math.hypot(x2 - x1, y2 - y1);
    const width_m = num(first(entry, 'width_m', 'width'), 0.5, Math.max(0.5, length - 0.1), usual);
    const half = width_m / 2;
    const at_m = num(
      first(entry, 'at_m', 'position_m', 'at'),
      half,
      Math.max(half, length - half),
      length / 2,
    );
    return { wall: at, at_m, width_m };
  };
  const rooms = eachOf(list(answer.rooms).slice(0, 60), room);
  return {
    width_m: num(answer.width_m, 0, 200, 0),
    depth_m: num(answer.depth_m, 0, 200, 0),
    walls,
    doors: eachOf(answer.doors, (entry) => opening(entry, 0.9)).slice(0, 80),
    windows: eachOf(answer.windows, (entry) => {
      const window = opening(entry, 1.2);
      return (
        window && {
          ...window,
          sill_m: num(entry.sill_m, 0.1, 2, 0.9),
          height_m: num(entry.height_m, 0.3, 2.4, 1.2),
        }
      );
    }).slice(0, 120),
    rooms,
    fixtures: eachOf(list(answer.fixtures).slice(0, 80), (entry) => fixture(entry, rooms.length - 1)),
  };
}

export const floorplan = { system: SYSTEM, user, parse } satisfies PlanKind;

const pointOf = ([x, y]: unknown[]): Point => [num(x, -5, 200, 0), num(y, -5, 200, 0)];

/**
 * Returns the walls that are long enough to build. `place` has the new index of each wall in the answer, because
 * doors and windows refer to walls by their old index.
 */
function wallsOf(given: unknown): { walls: Wall[]; place: (number | undefined)[] } {
  const walls: Wall[] = [];
  const place = list(given)
    .slice(0, 240)
    .map((entry) => {
      const built = wallOf(entry);
      return built && walls.push(built) - 1;
    });
  return { walls, place };
}

function wallOf(entry: unknown): Wall | undefined {
  const fields = isRecord(entry) ? entry : {};
  let ends: unknown[];
  if (Array.isArray(fields.start) && Array.isArray(fields.end))
    ends = [...fields.start.slice(0, 2), ...fields.end];
  else if (Array.isArray(entry)) ends = entry.length >= 4 ? entry : [];
  else ends = [fields.x1, fields.y1, fields.x2, fields.y2];
  const [x1, y1] = pointOf(ends);
  const [x2, y2] = pointOf(ends.slice(2));
  if (Math.hypot(x2 - x1, y2 - y1) < SHORTEST_WALL) return undefined;
  return wall(x1, y1, x2, y2, /int/i.test(asText(fields.type)) ? 'interior' : 'exterior');
}

function room(entry: Fields) {
  const polygon = list(entry.polygon)
    .filter((point): point is unknown[] => Array.isArray(point) && point.length >= 2)
    .slice(0, 64)
    .map(pointOf);
  if (polygon.length < 3) return undefined;
  return {
    label: str(first(entry, 'label', 'name'), 30) || 'Room',
    polygon,
    floor: oneOf(entry.floor, FLOORS),
  };
}

function fixture(entry: Fields, lastRoom: number) {
  const name = word(entry.type);
  const type = [name, ALIASES.get(name)].find((one) => FIX_TYPES.includes(one ?? ''));
  const room = Math.round(num(entry.room, -1, lastRoom, -1));
  const placed = entry.x != null && entry.y != null;
  if (!type || (room < 0 && !placed)) return undefined;
  return {
    type,
    room: room < 0 ? undefined : room,
    ...(placed && {
      x: num(entry.x, 0, 200, 0),
      y: num(entry.y, 0, 200, 0),
      rotation: num(entry.rotation, -360, 360, 0),
    }),
  };
}
