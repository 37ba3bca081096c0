import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { expect, test } from 'vitest';
import { readStl } from '../../src/editor/core/stl.js';
import { measured } from '../../src/engine/fixtures/scene.js';
import type { Values } from '../../src/studio/core/values.js';
import type { Done } from './engine.js';
import { runMakers, countSections } from './made.js';

test('a single letter or number is no taller than its bed', async () => {
  const done = await runMakers([
    ['name_sign', { text: 'i', font: 'pacifico' }],
    ['name_sign', { text: '1', kind: 'cake_topper' }],
  ]);
  const high = done.map(({ reply }) => Number(/× ([\d.]+) ×/.exec(reply.summary!)?.[1]));
  expect(high[0]).toBeLessThan(50);
  expect(high[1]).toBeLessThan(180);
  expect(done[0]!.reply.summary).toContain(' long, not 60,');
  expect(done[1]!.reply.summary).toContain(' wide, not 130,');
});

test('a cake topper typed as one line has letters that are readable across a table', async () => {
  const [typed, laid] = await runMakers(
    ['Mr & Mrs Smith', 'Mr & Mrs\nSmith'].map((text) => ['name_sign', { kind: 'cake_topper', text }]),
  );
  const size = (one?: Done) => /^[\d. ×]+ mm/.exec(one!.reply.summary!)![0];
  expect(size(typed)).toBe(size(laid));
  expect(typed!.reply.summary).toContain('on several lines');
});

test.each(['montserrat', 'roboto-slab'])(
  'no bar of a cake topper in %s hides the tail of a g',
  async (font) => {
    const text = 'Doug Hugh Hugo\nDoug Hugh Hugo';
    const [topper] = await runMakers([['name_sign', { kind: 'cake_topper', font, text }]]);
    expect(topper!.faults).toEqual([]);
    const points = readStl(readFileSync(topper!.reply.model!.stl!));
    // A vertical line crosses each "g" in three places: the top and the bottom of its bowl, and its tail. With two
    // lines of text, it crosses two of them.
    const counts = Array.from({ length: 130 }, (_, i) => countSections(points, i - 65));
    expect(Math.max(...counts)).toBe(6);
  },
);

test('an accent adds only its own shape: the letter keeps its holes', async () => {
  const toppers = await runMakers(
    ['Asamaria', 'Åsamaria'].map((text) => ['name_sign', { kind: 'cake_topper', font: 'great-vibes', text }]),
  );
  const [plain, accented] = toppers.map(({ reply }) => measured(reply.model!.stl!).volume);
  // 160 mm³ is enough for the ring above the "A" and its stem, but not for a filled hole.
  expect(accented! - plain!).toBeLessThan(160);
});

test('letters without a plate are connected at the bottom, not by a bar between the words', async () => {
  const [keychain] = await runMakers([['name_sign', { text: 'I I', style: 'letters' }]]);
  const stl = await readFile(keychain!.reply.model!.stl!);
  const tops: [number, number][] = [];
  for (let at = 84; at < stl.length; at += 50) {
    const corner = (i: number, axis: number) => stl.readFloatLE(at + 12 * (i + 1) + 4 * axis);
    const xs = [0, 1, 2].map((i) => corner(i, 0));
    if ([0, 1, 2].every((i) => corner(i, 2) > 3.5)) tops.push([Math.min(...xs), Math.max(...xs)]);
  }
  let [letters, end] = [0, -Infinity];
  for (const [from, to] of tops.toSorted(([a], [b]) => a - b)) {
    if (from > end + 0.5) letters++;
    end = Math.max(end, to);
  }
  expect(letters).toBe(2);
});

test('a keychain made only of letters never depends on a spot where two letters barely touch', async () => {
  const names = { montserrat: 'Charlotte', 'permanent-marker': 'Emma', 'roboto-slab': 'Mr. Fox 24' };
  const done = await runMakers(
    Object.entries(names).map(([font, text]) => ['name_sign', { text, font, style: 'letters' }]),
  );
  expect(done.map(({ faults }) => faults)).toEqual([[], [], []]);
});

test('the result lists the characters of a name that could not be made', async () => {
  const [heart, party, plain] = await runMakers([
    ['name_sign', { text: 'Ava ❤️' }],
    ['text_title', { text: 'Grand Opening 🎉' }],
    ['name_sign', { text: 'Zoë & Jo' }],
  ]);
  expect(heart!.reply.summary).toMatch(/Left out, as no font here has it: ❤/);
  expect(party!.reply.summary).toMatch(/Left out, as no font here has it: 🎉/);
  expect(plain!.reply.summary).not.toContain('Left out');
});

test('a file name keeps vowel signs, which some languages write as separate characters', async () => {
  const [page] = await runMakers([['viewer_html', { title: 'แก้ว दीया ❤️' }]]);
  expect(basename(page!.reply.files![0]!.path)).toBe('แก้ว दीया.html');
});

test('a stencil keeps the inner pieces of small letters, or says how long it must be for that', async () => {
  const stencil = (text: string, size: number, font = 'montserrat'): [string, Values] => [
    'stencil',
    { source: 'text', text, size, font },
  ];
  const done = await runMakers([
    stencil('HOME SWEET HOME', 30),
    stencil('Please do not block the driveway', 150),
    stencil('Please do not block the driveway', 60, 'great-vibes'),
    stencil('Fresh Bread\nDaily', 80, 'lobster'),
    stencil('O', 120),
  ]);
  expect(done.flatMap(({ faults }) => faults)).toEqual([]);
  const summaries = done.map(({ reply }) => reply.summary!);
  expect(summaries[0]).toContain(' 4 bridges hold the inner pieces. Print it flat, or cut the film.');
  expect(summaries[1]).toContain(' 26 bridges hold the inner pieces. Print it flat, or cut the film.');
  expect(summaries[2]).toMatch(
    /inner pieces are too small to be held and left out\. Make it \d+ mm long to keep them\./,
  );
  // With only two bridges, the large inner piece could swing.
  expect(summaries[4]).toContain(' 4 bridges hold');
});

test('letters around a signet ring are not hidden below its plate', async () => {
  const ring = { style: 'signet', band_w: 6, engrave: 'Ann', engrave_where: 'outside' };
  const [done] = await runMakers([['ring_maker', ring]]);
  const points = readStl(readFileSync(done!.reply.model!.stl!));
  const middle = Math.max(...points.filter((_, i) => i % 3 === 2)) / 2;
  let cut = 0;
  for (let i = 0; i < points.length; i += 3) {
    const [x, y, z] = points.slice(i, i + 3) as unknown as [number, number, number];
    // Counts points on the floor of the engraved letters, half a millimeter below the outside of the band.
    if (y > 0 && Math.abs(z - middle) < 1 && Math.abs(Math.hypot(x, y) - 9.95) < 0.05) cut++;
  }
  expect(cut).toBeGreaterThan(20);
});

test("a sign's raised border leaves out the edge that goes into the stand", async () => {
  const sign = { kind: 'sign', text: 'Smith', sign_width: 180, mount: 'stand', border: true };
  const points = readStl(readFileSync((await runMakers([['name_sign', sign]]))[0]!.reply.model!.stl!));
  const corners = Array.from({ length: points.length / 3 }, (_, i) => points.slice(3 * i, 3 * i + 3));
  // The sign is wider than its stand, which lies in front of it. So these points belong to the sign.
  const edge = Math.min(...corners.filter(([x]) => Math.abs(x!) > 70).map(([, y]) => y!));
  const raised = Array.from({ length: corners.length / 3 }, (_, i) => corners.slice(3 * i, 3 * i + 3)).filter(
    (triangle) => triangle.every(([, y, z]) => z! > 4.5 && y! > edge && y! < edge + 7),
  );
  expect(raised).not.toEqual([]);
  const held = raised.filter((triangle) => {
    const xs = triangle.map(([x]) => x!);
    return Math.min(...xs) < 55 && Math.max(...xs) > -55;
  });
  expect(held).toEqual([]);
});
