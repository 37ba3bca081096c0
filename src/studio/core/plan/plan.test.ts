import { expect, it } from 'vitest';
import { closeBraces, extractJson } from './answer.js';
import { floorplan } from './floorplan.js';
import { remodel } from './remodel.js';
import { hex } from './rules.js';
import { cpuTime } from '../../../base/fixtures/cpu_time.js';

const plan = (answer: object) => JSON.parse(JSON.stringify(remodel.parse(answer))) as Plan;
interface Plan {
  room: object;
  walls: object;
  floor: object;
  countertop: object;
  openings: object[];
  items: { type: string; wall?: string }[];
}

const object = { items: [{ type: 'sink', wall: 'north' }], link: 'https://a.b//c' };
it.each([
  ['in prose and a fence', `Sure {smile}!\n\`\`\`json\n${JSON.stringify(object)}\n\`\`\`\nDone.`, object],
  ['with curly quotes and a last comma', 'Here: {“a”: [1, 2,],} and more', { a: [1, 2] }],
  ['with comments', '{\n// the room\n"a": 1, // one\n"b": "x//y", // two\n}', { a: 1, b: 'x//y' }],
  ['cut off in a value', '{"items":[{"type":"sink","wall":"nor', { items: [{ type: 'sink' }] }],
  ['cut off in a first value', '{"items":[{"type":"sink"},{"type":', { items: [{ type: 'sink' }] }],
  ['cut off in a number', '{"items":[{"at":[1, 2.', { items: [{ at: [1] }] }],
  [
    'cut off between two things, with comments',
    '{"items":[{"type":"sink"}, // one\n',
    { items: [{ type: 'sink' }] },
  ],
  [
    'cut off, with a note about it',
    '{"a":[{"b":1,"c\n\n[The answer hit the length limit.]',
    { a: [{ b: 1 }] },
  ],
])('reads an answer %s', (_how, answer, found) => {
  expect(extractJson(answer)).toEqual(found);
});

it('refuses an answer without JSON, and reads malicious answers quickly', () => {
  expect(() => extractJson('I see a kitchen [1, 2].')).toThrow("didn't contain a plan");
  const nasty = [`{"a"${' '.repeat(60_000)}:`, `{${',"a'.repeat(20_000)}`, `{"a":1}${'/'.repeat(60_000)}{`];
  const time = cpuTime(() => {
    for (const answer of nasty) closeBraces(answer);
    for (const answer of nasty)
      try {
        extractJson(`\`\`\`${answer}`);
      } catch {
        // Only the time matters here, not the result.
      }
  });
  expect(time).toBeLessThan(1000);
});

it.each([
  ['#ABC', '#aabbcc'],
  ['Sage green', '#4f7a4a'],
  ['dark forest green', '#2f4f3a'],
  ['white oak and light oak', '#d2b48f'],
  ['reddish', '#9a2e2e'],
  ['#11223344', undefined],
  ['constructor', undefined],
])('reads the color %s', (words, color) => expect(hex(words)).toBe(color));

it("recognizes the items and materials in an AI's plan, however the AI names them", () => {
  const types = ['Kitchen Island', 'pendant light', 'lamps', 'unicorn', 'sinks', 'constructor', undefined];
  const made = plan({
    room: { type: 'Kitchen', length: '1,2 m', width_m: -3 },
    walls: { color: 'Sage green', accent_wall: 'west', accent_color: 'nice' },
    floor: 'LVP planks',
    countertop: { material: 'Carrara marble' },
    items: [...types.map((type) => ({ type, wall: 'Centre' })), { type: 'sofa', wall: 'north-east' }],
    doors: [{ width: 1 }],
    windows: [{ wall: 'east' }],
  });
  expect(made.room).toEqual({ type: 'kitchen', length_m: 1.5, width_m: 0, height_m: 0 });
  expect(made.walls).toEqual({ color: '#4f7a4a', color_name: 'Sage green' });
  expect([made.floor, made.countertop]).toEqual([{ material: 'wood' }, { material: 'marble' }]);
  expect(made.items.map(({ type, wall }) => [type, wall])).toEqual([
    ['island', 'center'],
    ['pendant_lights', 'center'],
    ['floor_lamp', 'center'],
    ['sofa', undefined],
  ]);
  expect(made.openings).toMatchObject([
    { type: 'window', wall: 'east', sill_m: 0.9 },
    { type: 'door', wall: 'south', offset_m: 0.5, width_m: 1 },
  ]);
  expect(() => remodel.parse({ summary: 'Nice' })).toThrow('plan was empty');
});

it('keeps doors and windows on the right walls after unusable walls were dropped', () => {
  const wall = (x1: number, y1: number, x2: number, y2: number, type?: string) => ({ x1, y1, x2, y2, type });
  const made = floorplan.parse({
    walls: [
      [0, 0, 4, 0],
      wall(0, 0, 0.03, 0),
      wall(4, 0, 4, 3, 'Interior partition'),
      7,
      { start: [4, 3], end: [4.4, 3], type: 'load-bearing' },
    ],
    doors: [
      { wall: 2, at_m: 1 },
      { wall: 4.4, width_m: 0.9, at_m: 1 },
      { wall: 1 },
      { wall: 500 },
      { wall: -1 },
    ],
    rooms: [
      {
        polygon: [
          [0, 0],
          [4, 0],
          [4, 3],
        ],
      },
      { polygon: [[0, 0]] },
    ],
    fixtures: [
      { type: 'couch', room: 9 },
      { type: 'rug', room: 0 },
      { type: 'bed', x: 1 },
    ],
  });
  expect(made.walls.map(({ type }) => type)).toEqual(['exterior', 'interior', 'exterior']);
  expect(made.doors).toEqual([
    { wall: 1, at_m: 1, width_m: 0.9 },
    { wall: 2, at_m: 0.25, width_m: 0.5 },
  ]);
  expect(made.fixtures).toEqual([{ type: 'sofa', room: 0 }]);
  expect(() =>
    floorplan.parse({
      walls: [
        [0, 0, 4, 0],
        [4, 0, 4, 3],
      ],
    }),
  ).toThrow("couldn't find the walls");
});

it('includes the known sizes in the prompt', () => {
  expect(remodel.user({ room_type: 'office', length_m: 4.2, wishes: 'a desk\nby the window' })).toBe(
    [
      'Room type: office.',
      'Room size: length 4.2 m, width: estimate from the photo, height: estimate from the photo.',
      'Style: modern. Budget: mid.',
      'What the customer wants: a desk by the window',
      'The attached photo shows the room as it is today. Return the JSON plan for the remodelled room.',
    ].join('\n'),
  );
  expect(floorplan.user({ known_width: 40, width_unit: 'ft' })).toContain(
    'The building is 40 ft wide overall (left to right) = 12.19 m. Scale everything to match.',
  );
});
