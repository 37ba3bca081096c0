import { isRecord, type Fields } from '../../../base/core/result.js';
import { extractJson } from './answer.js';
import { asText } from '../values.js';
import { eachOf, first, hex, num, oneOf, prompt, str, word, type PlanKind } from './rules.js';

const WALLS = ['north', 'east', 'south', 'west'] as const;
const ROOM_TYPES = ['kitchen', 'bathroom', 'bedroom', 'living', 'office', 'other'] as const;
const STYLES = [
  'modern',
  'farmhouse',
  'scandinavian',
  'industrial',
  'luxury',
  'coastal',
  'traditional',
] as const;
const BUDGETS = ['budget', 'mid', 'high'] as const;
export const FLOORS = ['wood', 'laminate', 'vinyl', 'tile', 'stone', 'marble', 'carpet', 'concrete'] as const;
const COUNTERS = ['quartz', 'marble', 'granite', 'butcher', 'concrete', 'laminate'] as const;
const FINISHES = ['black', 'brass', 'chrome', 'nickel', 'gold', 'steel'] as const;
const DOORS = ['shaker', 'slab'] as const;

/** Every item that a room can have, with other words that an AI may use for it. */
const ITEMS: Record<string, string> = {
  base_cabinets: 'cabinets lower_cabinets base_cabinet cabinet counter kitchen_counter',
  wall_cabinets: 'upper_cabinets wall_cabinet',
  tall_cabinet: 'pantry tall_cabinets',
  island: 'kitchen_island',
  sink: 'basin',
  range: 'stove oven cooker',
  cooktop: 'hob',
  fridge: 'refrigerator',
  dishwasher: '',
  hood: 'range_hood extractor',
  backsplash: 'splashback',
  vanity: 'vanity_unit',
  mirror: '',
  toilet: '',
  bathtub: 'tub bath',
  shower: 'shower_enclosure glass_shower',
  bed: '',
  nightstand: 'bedside_table night_stand',
  wardrobe: 'closet',
  dresser: 'chest_of_drawers',
  sofa: 'couch sectional',
  armchair: 'chair accent_chair',
  coffee_table: '',
  dining_table: 'table dining',
  desk: '',
  tv: 'television',
  tv_console: 'media_console tv_stand',
  shelves: 'bookshelf bookcase shelf',
  plant: 'houseplant plants',
  rug: '',
  curtains: 'drapes curtain',
  wall_art: 'art artwork painting',
  pendant_lights: 'pendants pendant pendant_light',
  floor_lamp: 'lamp',
};
const ITEM_TYPES = Object.keys(ITEMS);
export const ALIASES = new Map(
  Object.entries(ITEMS).flatMap(([type, words]) =>
    (words.match(/\w+/g) ?? []).map((alias) => [alias, type] as const),
  ),
);

/** Finds the material by a word in its description. The first match counts. */
const FLOOR_WORDS: readonly (readonly [RegExp, (typeof FLOORS)[number]])[] = [
  [/oak|wood|plank|parquet/, 'wood'],
  [/lvp|vinyl/, 'vinyl'],
  [/tile|porcelain|ceramic/, 'tile'],
  [/stone|slate|travertine/, 'stone'],
  [/carpet|rug/, 'carpet'],
  [/concrete|cement/, 'concrete'],
];
const COUNTER_WORDS: readonly (readonly [RegExp, (typeof COUNTERS)[number]])[] = [
  [/butcher|wood/, 'butcher'],
  [/marble/, 'marble'],
  [/granite/, 'granite'],
  [/concrete/, 'concrete'],
  [/laminate/, 'laminate'],
  [/quartz|stone|solid/, 'quartz'],
];

const EXAMPLE = {
  room: { type: 'kitchen', length_m: 4.2, width_m: 3.6, height_m: 2.6 },
  style: 'modern',
  walls: { color: '#F2EFEA', accent_wall: '', accent_color: '' },
  floor: { material: 'wood', color: '#C8A27A', size_cm: 18 },
  countertop: { material: 'quartz', color: '#F4F3F0' },
  openings: [
    { type: 'window', wall: 'north', offset_m: 1.4, width_m: 1.4, height_m: 1.2, sill_m: 1 },
    { type: 'door', wall: 'south', offset_m: 0.3, width_m: 0.9, height_m: 2.1 },
  ],
  items: [
    {
      type: 'base_cabinets',
      wall: 'north',
      offset_m: 0,
      length_m: 4.2,
      color: '#FFFFFF',
      style: 'shaker',
      finish: 'black',
    },
    { type: 'wall_cabinets', wall: 'north', offset_m: 0, length_m: 4.2, color: '#FFFFFF', style: 'shaker' },
    { type: 'sink', wall: 'north', offset_m: 1.7 },
    { type: 'dishwasher', wall: 'north', offset_m: 2.6 },
    { type: 'range', wall: 'west', offset_m: 1.4 },
    { type: 'hood', wall: 'west' },
    { type: 'fridge', wall: 'east', offset_m: 0.1 },
    { type: 'island', wall: 'center', length_m: 2, color: '#2F4F4F' },
    { type: 'pendant_lights', wall: 'center', count: 3 },
    { type: 'backsplash', color: '#FFFFFF', material: 'subway' },
  ],
  summary: 'White shaker cabinets with quartz counters, a dark green island and a light oak floor.',
};

const among = (list: readonly string[]) => list.join(', ');

const SYSTEM = prompt(
  'You are an interior designer. You look at a photo of a room and plan the remodel that the customer asks for.',
  'Answer with one JSON object only, with no markdown, no comments and no text before or after it, in exactly this shape:',
  EXAMPLE,
  [
    'Units are meters. Colors are hex like "#AABBCC".',
    'Walls are named from the photo: north is the wall the camera faces, south is behind the camera, west is left and east is right. length_m runs west to east, width_m south to north.',
    'offset_m is the distance from the left end of that wall, as you stand in the room facing it, to the left side of the item. Use the wall "center" only for island, dining_table, coffee_table, rug, armchair, plant, floor_lamp and pendant_lights.',
    'Things on two walls must not meet in the corner: a bed reaches 2.1 m into the room, a sofa 0.9 m, cabinets and a wardrobe 0.6 m. What hangs (wall_cabinets, hood, mirror, tv, wall_art) must leave the windows and each other free, as with a gap in the wall_cabinets for the hood. In the center a rug goes under the sofa or bed and a coffee_table in front of the sofa; the rest stands in the middle of the room, so give an armchair, plant or floor_lamp its wall when it belongs to a corner or window.',
    `The type of the room is one of: ${among(ROOM_TYPES)}. style is one of: ${among(STYLES)}.`,
    `The material of the floor is one of: ${among(FLOORS)}. The material of the countertop is one of: ${among(COUNTERS)}. finish (hardware) is one of: ${among(FINISHES)}. style (doors) is shaker or slab.`,
    `The type of each item must be one of: ${among(ITEM_TYPES)}.`,
    'Keep windows and doors where they are in the photo. Use realistic sizes: base cabinets 0.6 m deep, counters 0.9 m high, walkways at least 0.9 m.',
    "Follow the customer's wishes, style and budget. At most 30 items. Estimate a size you don't know from the photo: a door is about 0.9 m wide and 2.1 m tall.",
    'summary is one sentence that describes the design.',
  ],
);

function user(values: Record<string, unknown>): string {
  const size = (name: string) => {
    const m = num(values[`${name}_m`], 0, 50, 0);
    return m > 0 ? `${name} ${m} m` : `${name}: estimate from the photo`;
  };
  return [
    `Room type: ${oneOf(values.room_type, ROOM_TYPES, 'other')}.`,
    `Room size: ${['length', 'width', 'height'].map(size).join(', ')}.`,
    `Style: ${oneOf(values.style, STYLES, 'modern')}. Budget: ${oneOf(values.budget, BUDGETS, 'mid')}.`,
    `What the customer wants: ${str(values.wishes, 1500) || 'a fresh, modern update that suits the room'}`,
    'The attached photo shows the room as it is today. Return the JSON plan for the remodelled room.',
  ].join('\n');
}

/**
 * Reads the AI's answer and returns the plan for the recipe. Lengths are in meters, and walls are named as in the
 * prompt. Values that are undefined, and room sizes of 0, are unknown.
 */
function parse(given: unknown) {
  const answer = extractJson(given);
  const walls = wallsOf(answer);
  const floor = floorOf(answer);
  const openings = [
    ...eachOf(answer.openings, parseOpening),
    ...eachOf(answer.windows, (entry) => parseOpening({ ...entry, type: entry.type ?? 'window' })),
    ...eachOf(answer.doors, (entry) => parseOpening({ ...entry, type: entry.type ?? 'door' })),
  ].slice(0, 12);
  const items = eachOf(first(answer, 'items', 'furniture'), parseItem).slice(0, 40);
  if (!items.length && !openings.length && !walls.color && !floor.material)
    throw new Error(
      "The AI's plan was empty. Try again with a clearer photo or a few more words about what you want.",
    );
  const ceiling = isRecord(answer.ceiling) ? hex(answer.ceiling.color) : undefined;
  return {
    room: roomOf(answer),
    style: oneOf(answer.style, STYLES),
    walls,
    floor,
    countertop: countertopOf(answer),
    openings,
    items,
    summary: str(first(answer, 'summary', 'description'), 300),
    ceiling: ceiling && { color: ceiling },
  };
}

export const remodel = { system: SYSTEM, user, parse } satisfies PlanKind;

function roomOf(answer: Fields) {
  const room = isRecord(answer.room) ? answer.room : {};
  /** Returns 0 if the size is unknown. */
  const size = (name: string, least: number, most: number) => {
    const m = num(first(room, `${name}_m`, name), 0, most, 0);
    return m && Math.max(m, least);
  };
  return {
    type: oneOf(first(room, 'type') ?? answer.room_type, ROOM_TYPES, 'other'),
    length_m: size('length', 1.5, 12),
    width_m: size('width', 1.4, 12),
    height_m: size('height', 2.2, 4.5),
  };
}

function wallsOf(answer: Fields) {
  const walls = isRecord(answer.walls) ? answer.walls : { color: answer.wall_color };
  const color = first(walls, 'color');
  const name = first(walls, 'color_name') ?? ((asText(color) || '#').startsWith('#') ? '' : color);
  const accent = { accent_wall: oneOf(walls.accent_wall, WALLS), accent_color: hex(walls.accent_color) };
  return {
    color: hex(first(walls, 'color', 'colour', 'paint')),
    color_name: str(name, 40) || undefined,
    ...(accent.accent_wall && accent.accent_color && accent),
  };
}

function materialOf<T extends string>(
  given: unknown,
  list: readonly T[],
  words: readonly (readonly [RegExp, T])[],
): T | undefined {
  const text = asText(given).toLowerCase();
  return oneOf(given, list) ?? words.find(([held]) => held.test(text))?.[1];
}

function floorOf(answer: Fields) {
  const floor = isRecord(answer.floor) ? answer.floor : { material: answer.floor };
  return {
    material: materialOf(first(floor, 'material', 'type'), FLOORS, FLOOR_WORDS),
    color: hex(first(floor, 'color', 'colour')),
    size_cm: floor.size_cm == null ? undefined : num(floor.size_cm, 5, 150, 20),
  };
}

function countertopOf(answer: Fields) {
  const top = isRecord(answer.countertop) ? answer.countertop : { material: answer.countertop };
  return {
    material: materialOf(top.material, COUNTERS, COUNTER_WORDS),
    color: hex(first(top, 'color', 'colour')),
  };
}

function parseOpening(entry: Fields) {
  const door = /door/i.test(asText(first(entry, 'type', 'kind')));
  const size = (name: string, low: number, high: number, otherwise: number) =>
    num(first(entry, `${name}_m`, name), low, high, otherwise);
  return {
    type: door ? 'door' : 'window',
    wall: oneOf(entry.wall, WALLS, door ? 'south' : 'north'),
    offset_m: size('offset', 0, 30, 0.5),
    width_m: size('width', 0.5, 6, door ? 0.9 : 1.2),
    height_m: size('height', 0.4, 3.5, door ? 2.1 : 1.2),
    ...(!door && { sill_m: size('sill', 0.1, 2.5, 0.9) }),
  };
}

function typeOf(entry: Fields): string | undefined {
  const name = word(asText(first(entry, 'type', 'item', 'name')).trim());
  if (ITEM_TYPES.includes(name)) return name;
  return (
    ALIASES.get(name) ?? ALIASES.get(name.replace(/s$/, '')) ?? ITEM_TYPES.find((type) => type === `${name}s`)
  );
}

function parseItem(entry: Fields) {
  const type = typeOf(entry);
  if (!type) return undefined;
  const given = <T>(value: unknown, make: (value: unknown) => T) =>
    value === undefined ? undefined : make(value);
  const wall = asText(entry.wall).toLowerCase();
  return {
    type,
    wall:
      WALLS.find((one) => one === wall) ??
      (/^(center|centre|middle|floor)$/.test(wall) ? 'center' : undefined),
    offset_m: given(first(entry, 'offset_m', 'offset'), (m) => num(m, 0, 30, 0)),
    length_m: given(first(entry, 'length_m', 'length', 'width_m'), (m) => num(m, 0.2, 12, 1)),
    color: hex(first(entry, 'color', 'colour')),
    finish: oneOf(first(entry, 'finish', 'hardware'), FINISHES),
    style: oneOf(first(entry, 'style', 'door_style'), DOORS),
    count: given(first(entry, 'count'), (n) => Math.round(num(n, 1, 8, 2))),
    material: str(entry.material, 20).toLowerCase() || undefined,
  };
}
