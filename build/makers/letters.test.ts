import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { expect, test } from 'vitest';
import { readStl } from '../../src/editor/core/stl.js';
import { measured } from '../../src/engine/fixtures/scene.js';
import type { Values } from '../../src/studio/core/values.js';
import type { Done } from './engine.js';
import { made, stretches } from './made.js';

test('a single letter or number is no taller than its bed', async () => {
  const done = await made([
    ['name_sign', { text: 'i', font: 'pacifico' }],
    ['name_sign', { text: '1', kind: 'cake_topper' }],
  ]);
  const high = done.map(({ reply }) => Number(/× ([\d.]+) ×/.exec(reply.summary!)?.[1]));
  expect(high[0]).toBeLessThan(50);
  expect(high[1]).toBeLessThan(180);
  expect(done[0]!.reply.summary).toContain(' long, not 60,');
  expect(done[1]!.reply.summary).toContain(' wide, not 130,');
});

test('a cake topper typed on one line gets letters to read from across the table', async () => {
  const [typed, laid] = await made(
    ['Mr & Mrs Smith', 'Mr & Mrs\nSmith'].map((text) => ['name_sign', { kind: 'cake_topper', text }]),
  );
  const size = (one?: Done) => /^[\d. ×]+ mm/.exec(one!.reply.summary!)![0];
  expect(size(typed)).toBe(size(laid));
  expect(typed!.reply.summary).toContain('on several lines');
});

test.each(['montserrat', 'roboto-slab'])("no bar of a topper in %s swallows a g's tail", async (font) => {
  const text = 'Doug Hugh Hugo\nDoug Hugh Hugo';
  const [topper] = await made([['name_sign', { kind: 'cake_topper', font, text }]]);
  expect(topper!.faults).toEqual([]);
  const points = readStl(readFileSync(topper!.reply.model!.stl!));
  // Of these letters only a g has three: the top of its bowl, the bottom of its bowl, and its tail.
  const counts = Array.from({ length: 130 }, (_, i) => stretches(points, i - 65));
  expect(Math.max(...counts)).toBe(6);
});

test("an accent brings nothing but itself: the letter's own holes stay in place", async () => {
  const toppers = await made(
    ['Asamaria', 'Åsamaria'].map((text) => ['name_sign', { kind: 'cake_topper', font: 'great-vibes', text }]),
  );
  const [plain, accented] = toppers.map(({ reply }) => measured(reply.model!.stl!).volume);
  // The ring and its stem.
  expect(accented! - plain!).toBeLessThan(160);
});

test('letters without a plate are held together below, not by a bar between the words', async () => {
  const [keychain] = await made([['name_sign', { text: 'I I', style: 'letters' }]]);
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

test('no keychain of letters alone hangs on a spot where two of them only just touch', async () => {
  const names = { montserrat: 'Charlotte', 'permanent-marker': 'Emma', 'roboto-slab': 'Mr. Fox 24' };
  const done = await made(
    Object.entries(names).map(([font, text]) => ['name_sign', { text, font, style: 'letters' }]),
  );
  expect(done.map(({ faults }) => faults)).toEqual([[], [], []]);
});

test('a name says which of its characters could not be made', async () => {
  const [heart, party, plain] = await made([
    ['name_sign', { text: 'Ava ❤️' }],
    ['text_title', { text: 'Grand Opening 🎉' }],
    ['name_sign', { text: 'Zoë & Jo' }],
  ]);
  expect(heart!.reply.summary).toMatch(/Left out, as no font here has it: ❤/);
  expect(party!.reply.summary).toMatch(/Left out, as no font here has it: 🎉/);
  expect(plain!.reply.summary).not.toContain('Left out');
});

test('a file keeps the vowels of its name in any language', async () => {
  const [page] = await made([['viewer_html', { title: 'แก้ว दीया ❤️' }]]);
  expect(basename(page!.reply.files![0]!.path)).toBe('แก้ว दीया.html');
});

test('a stencil keeps the eyes of small letters, or says how long it must be', async () => {
  const stencil = (text: string, size: number, font = 'montserrat'): [string, Values] => [
    'stencil',
    { source: 'text', text, size, font },
  ];
  const done = await made([
    stencil('HOME SWEET HOME', 30),
    stencil('Please do not block the driveway', 150),
    stencil('Please do not block the driveway', 60, 'great-vibes'),
    stencil('Fresh Bread\nDaily', 80, 'lobster'),
    stencil('O', 120),
  ]);
  expect(done.flatMap(({ faults }) => faults)).toEqual([]);
  const said = done.map(({ reply }) => reply.summary!);
  expect(said[0]).toContain(' 4 bridges hold the inner pieces. Print it flat, or cut the film.');
  expect(said[1]).toContain(' 26 bridges hold the inner pieces. Print it flat, or cut the film.');
  expect(said[2]).toMatch(
    /inner pieces are too small to be held and left out\. Make it \d+ mm long to keep them\./,
  );
  // The large one would swing on two.
  expect(said[4]).toContain(' 4 bridges hold');
});

test('letters around a signet ring are not hidden below its plate', async () => {
  const ring = { style: 'signet', band_w: 6, engrave: 'Ann', engrave_where: 'outside' };
  const [done] = await made([['ring_maker', ring]]);
  const points = readStl(readFileSync(done!.reply.model!.stl!));
  const middle = Math.max(...points.filter((_, i) => i % 3 === 2)) / 2;
  let cut = 0;
  for (let i = 0; i < points.length; i += 3) {
    const [x, y, z] = points.slice(i, i + 3) as unknown as [number, number, number];
    // The letters' ground, half a millimetre below the band's outside.
    if (y > 0 && Math.abs(z - middle) < 1 && Math.abs(Math.hypot(x, y) - 9.95) < 0.05) cut++;
  }
  expect(cut).toBeGreaterThan(20);
});

test("a sign's raised border leaves the edge free that its stand takes", async () => {
  const sign = { kind: 'sign', text: 'Smith', sign_width: 180, mount: 'stand', border: true };
  const points = readStl(readFileSync((await made([['name_sign', sign]]))[0]!.reply.model!.stl!));
  const corners = Array.from({ length: points.length / 3 }, (_, i) => points.slice(3 * i, 3 * i + 3));
  // Only the sign is wider than its stand, which lies before it.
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
