import { readFileSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { unzipEntry } from '../../src/base/back/unzip.js';
import { readStl } from '../../src/editor/core/stl.js';
import type { Values } from '../../src/studio/core/values.js';
import { looseIn } from '../../src/workshop/core/fit.js';
import type { Done } from './engine.js';
import { folder, runMakers, samples, countSections } from './made.js';

test('a JPG of a colored logo gives the same pieces as its PNG', async () => {
  const drawn = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 400"><rect width="400" height="400" fill="#fff"/>
    <circle cx="200" cy="200" r="170" fill="#ff7a00"/><circle cx="200" cy="170" r="94" fill="#1c2c5b"/>
    <path d="M122 108l60 90 60-90" stroke="#ff00aa" stroke-width="14" fill="none"/></svg>`;
  const logo = sharp(Buffer.from(drawn)).resize(400);
  const [png, jpg] = ['png', 'jpg'].map((kind) => join(folder, `colored.${kind}`));
  await logo.clone().png().toFile(png!);
  await logo.clone().jpeg({ quality: 80 }).toFile(jpg!);
  const done = await runMakers([png, jpg].map((image) => ['cut_files', { image }]));
  expect(done.map(({ reply }) => /\d+ pieces?/.exec(reply.summary!)![0])).toEqual(['1 piece', '1 piece']);
});

test('a blank picture is refused with that reason', async () => {
  const image = join(folder, 'empty.png');
  await sharp({ create: { width: 90, height: 60, channels: 3, background: '#fff' } }).toFile(image);
  const [cut] = await runMakers([['cut_files', { image }]]);
  expect(cut!.reply.error).toMatch(/^No logo was found/);
});

test('a drawing with a wide outline around lumpy shapes is made', async () => {
  const lumpy = Array.from({ length: 1000 }, (_, i) => {
    const [turn, far] = [(i * Math.PI) / 500, 200 + 20 * Math.sin((i * Math.PI) / 50)];
    return `${(300 + far * Math.cos(turn)).toFixed(1)} ${(300 + far * Math.sin(turn)).toFixed(1)}`;
  });
  const image = join(folder, 'lumpy.svg');
  const drawn = `<path d="M${lumpy.join('L')}Z" fill="#fff" stroke="#222" stroke-width="40"/><path d="M280 280h40v40h-40z"/>`;
  await writeFile(image, `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 600 600">${drawn}</svg>`);
  const [cut] = await runMakers([['cut_files', { image }]]);
  expect(cut!.reply.error ?? cut!.reply.summary).toContain('mm, 2 pieces.');
});

test('small letters on a sign of a small JPG stay apart', async () => {
  const bars = Array.from({ length: 40 }, (_, i) => `M80 ${20 + 14 * i}h140`).join('');
  const drawn = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 600"><rect width="300" height="600" fill="#fff"/>
    <path d="${bars}" stroke="#e8891c" stroke-width="9"/></svg>`;
  const image = join(folder, 'bars.jpg');
  await sharp(Buffer.from(drawn)).jpeg({ quality: 82 }).toFile(image);
  const [sign] = await runMakers([['logo_maker', { kind: 'sign', image }]]);
  const points = readStl(readFileSync(sign!.reply.model!.stl!));
  const tops = points.filter((_, i) => {
    const first = i - (i % 9);
    return [2, 5, 8].every((z) => points[first + z]! > 4.1);
  });
  const xs = tops.filter((_, i) => i % 3 === 0);
  expect(countSections(tops, (Math.min(...xs) + Math.max(...xs)) / 2)).toBe(40);
});

test('a badge printed in one color still shows what is on it', async () => {
  const works = ['sign', 'magnet', 'keychain', 'coaster'].map((kind): [string, Values] => [
    'logo_maker',
    { kind, image: samples.badges[0] },
  ]);
  for (const { reply, job } of await runMakers(works)) {
    const points = readStl(readFileSync(reply.model!.stl!));
    const highest = points.reduce((most, z, i) => (i % 3 === 2 ? Math.max(most, z) : most), 0);
    // The top of the logo. On a coaster it is at 3 mm, because the rim is higher than the logo.
    const top = (job.params.kind === 'coaster' ? 3 : highest) + 0.01;
    // The heights of all points near the middle of the badge that are less than 0.7 mm below the top.
    const levels = Array.from(points)
      .filter(
        (z, i) => i % 3 === 2 && z < top && z > top - 0.7 && Math.hypot(points[i - 2]!, points[i - 1]!) < 15,
      )
      .map((z) => z.toFixed(1));
    expect(new Set(levels).size, String(job.params.kind)).toBe(2);
  }
});

test("a sign of a small or enlarged picture has its logo's colors alone, without the flecks around them", async () => {
  const drawn = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 200"><rect width="400" height="200" fill="#14213d"/>
    <path d="M40 90V30l50 60V30M130 30v60h40M200 90l30-60 30 60M300 30h50M325 30v60" stroke="#fff" stroke-width="14" fill="none"/>
    <path d="M40 165v-30l15 20 15-20v30M95 135v30h20M140 135h20M150 135v30M185 150h25M235 165l15-30 15 30M290 135v30h22M340 135v30" stroke="#fca311" stroke-width="6" fill="none"/></svg>`;
  const image = join(folder, 'website.jpg');
  await sharp(Buffer.from(drawn)).jpeg({ quality: 75 }).toFile(image);
  const badge = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 250 250"><circle cx="125" cy="125" r="122" fill="#1f4d3a"/>
    <circle cx="125" cy="125" r="105" fill="none" stroke="#f3e9d2" stroke-width="3"/><path d="M125 40l32 60H93z" fill="#d9a441"/>
    <path d="M70 165v-45l20 25 20-25v45M125 120l15 45 15-45M170 165v-45h20M170 142h15" stroke="#f3e9d2" stroke-width="8" fill="none"/></svg>`;
  const enlarged = join(folder, 'enlarged.png');
  const small = await sharp(Buffer.from(badge)).png().toBuffer();
  await sharp(small).resize(1000, null, { kernel: 'cubic' }).toFile(enlarged);
  const signs = await runMakers([
    ['logo_maker', { kind: 'sign', image, base_color: '#14213d' }],
    ['logo_maker', { kind: 'sign', image: enlarged }],
  ]);
  const colors = signs.map(async ({ reply }) => {
    const print = unzipEntry(await readFile(reply.files![0]!.path), '3D/3dmodel.model', 1e8)!;
    return String(print).match(/displaycolor/g)!.length;
  });
  expect(await Promise.all(colors)).toEqual([3, 4]);
});

test.each([
  [
    'the pale half of a leaf',
    '100 × 88 mm, 1 piece',
    '<path d="M60 100h240v420h-240z" fill="#a5d6a7"/><path d="M300 100h240v420h-240z" fill="#2d6a30"/>',
  ],
  [
    'no ground of dark words',
    '100 × 60 mm, 2 pieces',
    '<circle cx="300" cy="300" r="250" fill="#f6e0b5"/><path d="M150 210h300v60h-300zM150 330h300v60h-300z" fill="#4e2a14"/>',
  ],
  [
    'no ground that a word is longer than',
    '100 × 28 mm, 1 piece',
    '<circle cx="300" cy="300" r="130" fill="#f8bbd0"/><path d="M60 240l60 120 60-120 60 120 60-120 60 120 60-120 60 120 60-120" fill="none" stroke="#222" stroke-width="16" stroke-linejoin="round"/>',
  ],
  [
    'no shadow of a letter',
    '100 × 100 mm, 1 piece',
    '<path d="M112 112h400v60h-170v340h-60v-340h-170z" fill="#ccc"/><path d="M100 100h400v60h-170v340h-60v-340h-170z" fill="#222"/>',
  ],
  [
    'the pale cake below a cherry, and a pale face around its eyes',
    '100 × 45 mm, 2 pieces',
    '<path d="M50 180h200v200h-200z" fill="#f7b7d2"/><circle cx="150" cy="180" r="25" fill="#a01040"/><circle cx="450" cy="270" r="100" fill="#fde0c4"/><path d="M400 240h25v25h-25zM475 240h25v25h-25z" fill="#4a2c1a"/>',
  ],
])('in one color a logo has %s, drawn or as a picture', async (_, said, drawn) => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 600 600"><rect width="600" height="600" fill="#fff"/>${drawn}</svg>`;
  const [image, png, jpg] = ['svg', 'png', 'jpg'].map((kind) => join(folder, `pale.${kind}`));
  await writeFile(image!, svg);
  await sharp(Buffer.from(svg)).png().toFile(png!);
  await sharp(Buffer.from(svg)).resize(420).jpeg({ quality: 75 }).toFile(jpg!);
  const done = await runMakers([image, png, jpg].map((image) => ['cut_files', { image }]));
  expect(done.map(({ reply }) => reply.summary!.split('.')[0])).toEqual([said, said, said]);
});

test.each([
  [
    'a name without the ground that it reaches over',
    '100 × 28 mm, 1 piece',
    '<circle cx="300" cy="300" r="130" fill="#d4a64a"/><path d="M60 240l60 120 60-120 60 120 60-120 60 120 60-120 60 120 60-120" fill="none" stroke="#14213d" stroke-width="16" stroke-linejoin="round"/>',
    1,
  ],
  [
    'thick letters without the stroke of color behind them',
    '100 × 31 mm, 5 pieces',
    '<path d="M60 275h480v50h-480z" fill="#f7c6d0"/><path d="M50 220h45v60h25v-60h45v160h-45v-60h-25v60h-45zM180 220h130v160h-130zM225 265v70h40v-70zM325 220h45v160h-45zM385 220h45v60h25v-60h45v160h-45v-60h-25v60h-45zM515 220h45v160h-45z" fill="#222"/>',
    6,
  ],
  [
    'white words on two halves',
    '100 × 50 mm, 1 piece',
    '<path d="M100 200h200v200h-200z" fill="#2a9d8f"/><path d="M300 200h200v200h-200z" fill="#264653"/><path d="M180 270h50v60h-50zM350 270h50v60h-50z" fill="#fff"/>',
    3,
  ],
  [
    'petals that are half see-through',
    '100 × 50 mm, 1 piece',
    '<path d="M100 200h220v200h-220z" fill="#9b72b0" fill-opacity=".35"/><path d="M280 200h220v200h-220z" fill="#9b72b0" fill-opacity=".35"/>',
    1,
  ],
  [
    'a white letter with an eye whole on its badge',
    '100 × 100 mm, 2 pieces',
    '<circle cx="300" cy="300" r="240" fill="#2d7a46"/><path d="M296 331Q289 331 285 327Q281 323 281 315Q281 309 284 301Q286 293 292 287Q298 282 307 282Q317 282 317 291Q317 296 314 301Q311 305 306 308Q301 310 296 311Q295 313 295 314Q295 322 301 322Q304 322 307 320Q310 319 312 317Q310 331 296 331ZM296 306Q300 306 303 304Q306 302 308 298Q310 294 310 291Q310 287 308 287Q304 287 301 293Q298 299 296 306Z" fill="#fff"/>',
    3,
  ],
  [
    'the eyes of letters that have an outline of their own color',
    '100 × 100 mm, 1 piece',
    '<path d="M100 100h400v400h-400zM200 200v200h200v-200z" fill="#333" stroke="#333" stroke-width="2"/>',
    2,
  ],
])('in one color a see-through logo has %s', async (_, said, drawn, outlines) => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 600 600">${drawn}</svg>`;
  const [image, png] = ['svg', 'png'].map((kind) => join(folder, `clear.${kind}`));
  await writeFile(image!, svg);
  await sharp(Buffer.from(svg)).png().toFile(png!);
  const done = await runMakers([image, png].map((image) => ['cut_files', { image }]));
  expect(done.map(({ reply }) => reply.summary!.split('.')[0])).toEqual([said, said]);
  for (const { reply } of done)
    expect((await readFile(reply.files![0]!.path, 'utf8')).match(/M/g)).toHaveLength(outlines);
});

test('a drawing keeps the colors of its gradients, even if their ids differ only in case, and the colors below a highlight', async () => {
  const image = join(folder, 'fades.svg');
  await writeFile(
    image,
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 300"><linearGradient id="A"><stop stop-color="#cc1122"/></linearGradient>
    <linearGradient id="b"><stop stop-color="#f40a0b"/><stop offset="1" stop-color="#f4e60b"/></linearGradient>
    <radialGradient id="c"><stop stop-color="#fff" stop-opacity=".2"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></radialGradient><clipPath id="a"/>
    <path d="M0 0h300v100h-300z" fill="url(#A)"/><path d="M0 100h300v100h-300z" fill="url(#b)"/><path d="M0 200h300v100h-300z" fill="#1d3557"/>
    <path d="M0 0h300v300h-300z" fill="url(#c)"/></svg>`,
  );
  const [sign] = await runMakers([['logo_maker', { kind: 'sign', image }]]);
  const print = unzipEntry(await readFile(sign!.reply.files![0]!.path), '3D/3dmodel.model', 1e8);
  const colors = Array.from(String(print).matchAll(/displaycolor="(#\w{6})/g), ([, color]) => color);
  expect(colors.sort()).toEqual(['#1D3557', '#CC1122', '#F4780B', '#FFFFFF']);
});

test('a drawing with many shades keeps a distinct color that comes last', async () => {
  const image = join(folder, 'shades.svg');
  const grays = Array.from(
    { length: 12 },
    (_, i) => `<path d="M${20 * i} 0h20v90h-20z" fill="#${`${i + 10}`.repeat(3)}"/>`,
  );
  await writeFile(
    image,
    `<svg viewBox="0 0 240 150">${grays.join('')}<path d="M0 90h240v60h-240z" fill="#fcc624"/></svg>`,
  );
  const [sign] = await runMakers([['logo_maker', { kind: 'sign', image }]]);
  const print = unzipEntry(await readFile(sign!.reply.files![0]!.path), '3D/3dmodel.model', 1e8);
  expect(String(print)).toContain('displaycolor="#FCC624');
});

test('a cookie cutter also goes around pale parts, even below embossed words', async () => {
  const drawn = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 600 600"><rect width="600" height="600" fill="#fff"/>
    <path d="M100 100h200v400h-200z" fill="#a5d6a7"/><path d="M300 100h200v400h-200zM130 250h140v60h-140z" fill="#2d6a30"/></svg>`;
  const image = join(folder, 'halves.png');
  await sharp(Buffer.from(drawn)).png().toFile(image);
  const done = await runMakers(
    ['none', 'press'].map((inner) => ['logo_maker', { kind: 'cookie_cutter', inner, image }]),
  );
  for (const { reply } of done) expect(reply.summary).toContain('It cuts cookies of 80 × 80 mm.');
});

test('for a logo that is one line of words, an embosser presses whole letters, a stamp has a sturdy handle, and the animated logo prints as one piece', async () => {
  const bars = [0, 1, 2, 3, 4].map((i) => `M${100 + 100 * i} 100v100`).join('');
  const drawn = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 600 300"><path d="${bars}" stroke="#222" stroke-width="40"/></svg>`;
  const image = join(folder, 'line.svg');
  await writeFile(image, drawn);
  const [cookie, stamp, reveal] = await runMakers([
    ['logo_maker', { kind: 'cookie_cutter', inner: 'press', image }],
    ['logo_maker', { kind: 'stamp', image }],
    ['logo_reveal', { image }],
  ]);
  /** Returns the width and depth of the model at this height. */
  const size = ({ reply }: Done, height: number) => {
    const points = readStl(readFileSync(reply.model!.stl!));
    const coordinates = (way: number) =>
      Array.from(points).filter((_, i) => i % 3 === way && Math.abs(points[i - way + 2]! - height) < 0.01);
    return [0, 1].map((way) => Math.max(...coordinates(way)) - Math.min(...coordinates(way)));
  };
  const [long, high] = size(cookie!, 5.5);
  expect(high! / long!).toBeCloseTo(100 / 440, 2);
  expect(size(stamp!, 34.9)[0]).toBeGreaterThan(9.9);
  const solid = reveal!.reply.files!.find(({ type }) => type === 'stl')!;
  expect(looseIn(readStl(readFileSync(solid.path)))).toHaveLength(1);
});

test('a drawing cannot read other files, and its entities cannot fill the memory', async () => {
  const secret = join(folder, 'secret.txt');
  await writeFile(secret, 'M0 0H90V90H0z');
  const head = `<!DOCTYPE svg [<!ENTITY a SYSTEM "file://${secret}"><!ENTITY b "&a;&a;&a;">]>`;
  const draw = async (name: string, inner: string) => {
    const file = join(folder, name);
    await writeFile(
      file,
      `${head}<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">${inner}</svg>`,
    );
    return file;
  };
  const empty = await draw('empty.svg', `<path d="&b;"/><use href="file://${secret}#x"/>`);
  const shape = await draw('shape.svg', '<script>1</script><path d="M0 0h50v20h-50z"/><text>&b;</text>');
  const line =
    '<style>/* a { */ path{stroke-width:9} @media all{.pen,#b{stroke:#000;stroke-width:14}}</style>' +
    '<path class="pen" d="M0 60a50 50 0 0 1 100 0" fill="none" stroke-dasharray="10"/>';
  const dashed = await draw('dashed.svg', line);
  const empties = Array.from(
    { length: 6 },
    (_, i) => `<g id="g${i + 1}">${`<use href="#g${i}"/>`.repeat(30)}</g>`,
  );
  const repeated = await draw('repeated.svg', `<g id="g0"/>${empties.join('')}`);
  const kinds = join(folder, 'kinds.svg');
  await writeFile(kinds, `<svg>${'<!DOCTYPE['.repeat(200_000)}</svg>`);
  const [refused, cut, dashes, ...endless] = await runMakers([
    ['cut_files', { image: empty }],
    ['cut_files', { image: shape }],
    ['cut_files', { image: dashed }],
    ['cut_files', { image: repeated }],
    ['cut_files', { image: kinds }],
  ]);
  expect(refused!.reply.error).toMatch('no shapes in that SVG');
  expect(cut!.reply.summary).toMatch('100 × 40 mm, 1 piece.');
  expect(dashes!.reply.summary).toMatch('8 pieces.');
  for (const { reply } of endless) expect(reply.error).toMatch("SVG picture can't be read");
});

test('a logo keeps its white and pale parts and its accents, and the result lists text that could not be read', async () => {
  const picture = async (name: string, inner: string) => {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="900" viewBox="0 0 300 300">${inner}</svg>`;
    const png = join(folder, `${name}.png`);
    await sharp(Buffer.from(svg)).png().toFile(png);
    await writeFile(join(folder, `${name}.svg`), svg);
    return png;
  };
  const chin = '<path d="M80 200h140l-70 70z" fill="#fff"/>';
  const fox = await picture('fox', `<path d="M40 40 220 40 220 200 150 270 80 200z" fill="#e8752a"/>${chin}`);
  const heart = await picture('heart', '<circle cx="150" cy="150" r="120" fill="#f7c6d0"/>');
  // Small words below large ones. The dots on their i's must not be removed as specks.
  const words = await picture(
    'words',
    `<rect width="300" height="300" fill="#fff"/><rect x="10" y="40" width="280" height="60"/>
     ${[0, 1, 2].map((i) => `<path d="M${100 + 8 * i} 120h1v1h-1zm0 2h1v8h-1z"/>`).join('')}`,
  );
  const dots = await picture(
    'dots',
    `<rect width="300" height="300" fill="#fff"/><rect x="10" y="140" width="280" height="12"/>
     ${[0, 1, 2].map((i) => `<circle cx="${100 + 50 * i}" cy="100" r="1.2"/>`).join('')}`,
  );
  const pale = await picture(
    'pale',
    `<rect width="300" height="300" fill="#fff"/><circle cx="80" cy="80" r="60" fill="#87ceeb"/>
     <circle cx="200" cy="200" r="60" fill="#fff3d6"/>`,
  );
  const star = '<path d="M150 60 210 220 90 220z" fill="#fff"/>';
  const onPale = await picture('on_pale', `<circle cx="150" cy="150" r="130" fill="#f7c6d0"/>${star}`);
  const darkOnPale = await picture(
    'dark_on_pale',
    `<rect width="300" height="300" fill="#fff"/><circle cx="150" cy="150" r="130" fill="#f6d7dc"/>
     ${star.replace('#fff', '#5a3a22')}`,
  );
  const text = join(folder, 'text.svg');
  await writeFile(text, '<svg><path d="M0 0h90v90h-90z"/><text y="120">Café Zoë</text></svg>');
  const images = [
    fox,
    fox.replace('.png', '.svg'),
    heart,
    dots,
    pale,
    onPale,
    onPale.replace('.png', '.svg'),
    darkOnPale,
    words,
    text,
  ];
  const done = await runMakers(images.map((image) => ['cut_files', { image }]));
  const outlines = done.map(async ({ reply }) => (await readFile(reply.files![0]!.path, 'utf8')).match(/M/g));
  expect((await Promise.all(outlines)).map((found) => found?.length)).toEqual([1, 1, 1, 4, 2, 2, 2, 2, 7, 1]);
  expect(done.at(-1)!.reply.summary).toContain('Left out of your SVG: "Café Zoë".');

  // Even with less detail, a name below its emblem stays readable.
  const letters = [0, 1, 2].map((i) => `<path d="M${100 + 20 * i} 200h3v3h-3zm0 7h3v20h-3z"/>`).join('');
  const smooth = await picture('smooth', `<circle cx="150" cy="90" r="90"/>${letters}`);
  // A badge with black words on its white middle. The middle becomes a hole, and the words stay.
  const badge = await picture(
    'badge',
    '<circle cx="150" cy="150" r="140" fill="#1c6b3c"/><circle cx="150" cy="150" r="100" fill="#fff"/><path d="M110 120h20v50h-20zm50 0h20v50h-20z"/>',
  );
  const [less, onWhite] = await runMakers([
    ['cut_files', { image: smooth, detail: 'less' }],
    ['cut_files', { image: badge }],
  ]);
  expect(less!.reply.summary).toContain('7 pieces.');
  expect((await readFile(onWhite!.reply.files![0]!.path, 'utf8')).match(/M/g)).toHaveLength(4);

  // A small brown name keeps its own color next to a large pink shape.
  const strokes = [0, 1, 2, 3, 4].map((i) => `M${110 + 18 * i} 270v18`).join('');
  const name = await picture(
    'name',
    `<circle cx="150" cy="130" r="120" fill="#f19bb5"/><path d="${strokes}" stroke="#5a2d14" stroke-width="3"/>`,
  );
  const page = `<rect width="300" height="300" fill="#f7c6d0"/>${star}`;
  const [sign, white] = await runMakers([
    ['logo_maker', { kind: 'sign', image: name }],
    ['logo_maker', { kind: 'sign', image: await picture('page', page) }],
  ]);
  expect(readFileSync(sign!.reply.model!.glb!).includes('Logo color 2')).toBe(true);
  expect(sign!.reply.summary).not.toContain('base color');
  // The plate also reaches below a small name under an emblem.
  const emblem = `<rect width="300" height="300" fill="#fff"/>${star.replace('#fff', '#5a3a22')}`;
  const small = await picture('small', `${emblem}<path d="M20 262H280" stroke="#5a3a22" stroke-width="20"/>`);
  const [keychain] = await runMakers([['logo_maker', { kind: 'keychain', keychain_size: 30, image: small }]]);
  const points = readStl(readFileSync(keychain!.reply.model!.stl!));
  const lowest = (from: number, to: number) =>
    points.reduce((low, y, i) => {
      const z = points[i + 1]!;
      return i % 3 === 1 && z >= from && z <= to ? Math.min(low, y) : low;
    }, Infinity);
  expect(lowest(0, 0.1)).toBeLessThan(lowest(3.5, 9));
  expect(white!.reply.summary).toContain('white hardly shows on this base: pick another base color.');
});

test('a house number keeps its dark plate, so that white digits show on a white base, but a page-sized background counts as paper', async () => {
  const signs = [10, 0].map(async (gap): Promise<[string, Values]> => {
    const image = join(folder, `gap${gap}.svg`);
    const ground = `<rect x="${gap}" y="${gap}" width="${300 - 2 * gap}" height="${200 - 2 * gap}" fill="#14213d"/>`;
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 200">${ground}<path d="M120 60h60v80h-60z" fill="#fff"/></svg>`;
    await writeFile(image, svg);
    return ['logo_maker', { kind: 'sign', image }];
  });
  const [plate, page] = await runMakers(await Promise.all(signs));
  expect(readFileSync(plate!.reply.model!.glb!).includes('Logo color 2')).toBe(true);
  expect(plate!.reply.summary).not.toContain('base color');
  expect(page!.reply.summary).toContain('white hardly shows on this base');
});

test("a sign made from an ornament or plaque hangs by the holes in the drawing, but an eye doesn't count as a hole", async () => {
  const hole = (x: number, y: number, r: number) =>
    `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0-${2 * r} 0z`;
  const drawn = {
    ornament: `<circle cx="150" cy="170" r="110"/><path d="${hole(150, 48, 16)}${hole(150, 48, 9)}"/>`,
    plaque: `<path d="M20 90h260v120H20z${hole(37, 150, 5)}${hole(263, 150, 5)}"/>`,
    fish: `<path d="M20 150 100 90 280 200V100L100 210z${hole(70, 150, 8)}"/>`,
  };
  const signs = Object.entries(drawn).map(async ([name, shapes]): Promise<[string, Values]> => {
    const image = join(folder, `${name}.svg`);
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 300" fill="#14213d" fill-rule="evenodd">${shapes}</svg>`;
    await writeFile(image, svg);
    return ['logo_maker', { kind: 'sign', sign_shape: 'outline', image }];
  });
  const [ornament, ...others] = await runMakers(await Promise.all(signs));
  const ways = [ornament!, ...others].map(({ reply }) => /Hang it (.*)\./.exec(reply.summary!)?.[1]);
  expect(ways).toEqual(['by its hole', 'by its holes', 'with strong tape']);
  // The hole goes through the plate, so the underside has corners around it.
  const points = readStl(readFileSync(ornament!.reply.model!.stl!));
  const under = Array.from({ length: points.length / 3 }, (_, i) => points.slice(3 * i, 3 * i + 3));
  const top = Math.max(...under.map(([, y]) => y!));
  const around = under.filter(([x, y, z]) => z! < 0.01 && Math.abs(x!) < 8 && y! < top - 10 && y! > top - 24);
  expect(around.length).toBeGreaterThan(8);
});

test('a drawing is cut according to its clipping paths and masks, and the result lists those that could not be applied', async () => {
  const big = '<path d="M-900 900 0-900 900 900z"';
  const window = (inner: string, more = '') => `<clipPath id="w" ${more}>${inner}</clipPath>`;
  const cases: [inner: string, size: string, leftOut?: string][] = [
    [
      `<defs><ellipse id="e" rx="20" ry="10"/></defs>${window('<use href="#e"/>')}${big} clip-path="url(#w)"/>`,
      '100 × 50 mm, 1 piece',
    ],
    // The clipping path turns with its group, isn't painted and is chosen by a style sheet. The circle next to it is
    // hidden.
    [
      `<style>.c{clip-path:url("#w")}</style>${window('<rect width="40" height="10" fill="none"/>')}
       <g class="c" transform="rotate(90)">${big}/><circle cx="80" cy="5" r="9"/></g>`,
      '25 × 100 mm, 1 piece',
    ],
    [
      `${window('<path clip-rule="evenodd" d="M0 0h90v30h-90zM30-9h30v60h-30z"/>')}<g clip-path="url(#w)">
       <path d="M0 10h90v10h-90z"/></g>`,
      '100 × 11 mm, 2 pieces',
    ],
    [
      `<clipPath id="v"><path d="M0 0h20v90h-20z"/></clipPath>${window('<path d="M0 0h90v10h-90z"/>', 'clip-path="url(#v)"')}
       ${big} clip-path="url(#w)"/>`,
      '100 × 50 mm, 1 piece',
    ],
    [
      `${window('<text>Mia</text>')}<path d="M0 0h20v10h-20z" clip-path="url(#w)"/>`,
      '100 × 50 mm',
      'a clipping path',
    ],
    [
      '<clipPath id="w" clip-path="url(#w)"><path d="M0 0h9v9"/></clipPath><path d="M0 0h20v10h-20z" clip-path="url(#w)"/>',
      '100 × 50 mm',
      'a clipping path',
    ],
    // White parts of a mask are visible, black parts are hidden.
    [
      `<defs><path id="p" d="M0 0h40v10h-40z"/></defs><mask id="m" fill="#fff"><use href="#p"/><path fill="#000" d="M10-9h10v30h-10z"/></mask>
       ${big} mask="url(#m)"/>`,
      '100 × 25 mm, 2 pieces',
    ],
    [
      '<linearGradient id="g"><stop stop-color="#fff"/><stop/></linearGradient><mask id="m"><path fill="url(#g)" d="M0 0h9v9"/></mask><g mask="url(#m)"><path d="M0 0h20v10h-20z"/></g>',
      '100 × 50 mm',
      'a mask',
    ],
    [
      '<pattern id="P"/><filter id="f"/><path d="M0 0h20v10h-20z" style="filter:url(#f)"/><path d="M0 0h9v9" fill="url(#P)"/>',
      '100 × 50 mm',
      'a shadow or another effect, a pattern',
    ],
  ];
  const done = await runMakers(
    await Promise.all(
      cases.map(async ([inner], i): Promise<[string, Values]> => {
        const image = join(folder, `window${i}.svg`);
        await writeFile(image, `<svg xmlns="http://www.w3.org/2000/svg">${inner}</svg>`);
        return ['cut_files', { image }];
      }),
    ),
  );
  for (const [i, [, size, leftOut]] of cases.entries()) {
    const message = done[i]!.reply.summary ?? done[i]!.reply.error;
    expect(message).toContain(size);
    expect(/Left out of your SVG: (.*?)\./.exec(message!)?.[1]).toBe(leftOut);
  }
});

test('a drawing is cropped to its page and follows its style sheet, percentages and color names', async () => {
  const cases: [page: string, inner: string, said: string][] = [
    ['viewBox="0 0 100 100"', '<path d="M50 20h90v20h-90zM200 0h9v9"/>', '100 × 40 mm, 1 piece.'],
    [
      'width="20mm" height="10mm" viewBox="0 0 10 10"',
      '<path d="M-9 0h90v5h-90z"/>',
      '100 × 25 mm, 1 piece.',
    ],
    ['width="50" height="50"', '<path d="M60 0h9v9"/>', 'lie beside its page'],
    // The corners of a frame are pointed, unless the drawing rounds them.
    ['', '<path d="M0 0h40L0 30z" fill="none" stroke="#000" stroke-width="6"/>', '100 × 75 mm'],
    // Dark mode styles don't apply, and the semicolon in a web font's address doesn't break the style sheet.
    [
      'viewBox="0 0 90 90"',
      `<style>@import url("https://fonts.example/css?family=A;display=swap");.a{fill:none}
       @media (prefers-color-scheme:dark){.b{fill:none}}</style>
       <path class="a" d="M0 0h90v90h-90z"/><path class="b" d="M0 0h40v10h-40z"/><path fill="#00000000" d="M0 0h90v90h-90z"/>`,
      '100 × 25 mm, 1 piece.',
    ],
    [
      'viewBox="0 0 100 50"',
      `<style>.s{stop-color:snow}</style><linearGradient id="g"><stop class="s"/></linearGradient>
       <rect width="100%" height="100%" fill="snow"/><rect width="90%" height="90%" fill="url(#g)"/>
       <rect width="50%" height="20%" fill="midnightblue"/>`,
      '100 × 20 mm, 1 piece.',
    ],
    [
      'viewBox="0 0 90 90"',
      '<style>path.a{transform:rotate(90deg);transform-origin:20px 20px}</style><path class="a" d="M0 20h40v10h-40z"/>',
      '25 × 100 mm, 1 piece.',
    ],
    [
      'viewBox="0 0 90 90"',
      '<style>svg .off > path{fill:none} path{fill:red}</style><g class="off"><path d="M0 0h90v90h-90z"/></g><path d="M0 0h40v20h-40z"/>',
      '100 × 50 mm, 1 piece.',
    ],
    ['viewBox="0 0 100 50"', '<rect x="75%" width="50%" height="20%"/>', '100 × 40 mm, 1 piece.'],
    // In a drawing for laser cutters, each line is cut once.
    [
      'fill="none" stroke="red" stroke-width=".05"',
      '<path d="M0 0h90v45h-90z"/><circle cx="30" cy="20" r="9"/>',
      '100 × 50 mm, 1 piece.',
    ],
    // A sticker as Image to SVG saves it: white inside the ring, black inside the white, and a cut line around
    // everything.
    [
      '',
      `<g fill-rule="evenodd"><path fill="#c62828" d="M0 50A50 50 0 1 1 100 50A50 50 0 1 1 0 50ZM20 50A30 30 0 1 0 80 50A30 30 0 1 0 20 50Z"/>
       <path fill="#fff" d="M20 50A30 30 0 1 0 80 50A30 30 0 1 0 20 50ZM40 40H60V60H40Z"/><path d="M40 40H60V60H40Z"/></g>
       <g id="cut-line" fill="none" stroke="#ff00ff" stroke-width=".25"><path d="M-9-9H109V99Z"/></g>`,
      '100 × 100 mm, 2 pieces.',
    ],
    // A highlight on a shape isn't a hole in it.
    [
      '',
      '<path d="M0 0h90v90h-90z"/><g opacity=".5"><path fill="#fff" fill-opacity=".4" d="M10 10h70v70h-70z"/></g><path d="M30 30h30v30h-30z"/>',
      '100 × 100 mm, 1 piece.',
    ],
    [
      '',
      `<linearGradient id="g"><stop stop-color="#fff" stop-opacity=".5"/><stop stop-color="#fff" stop-opacity="0"/></linearGradient>
       <circle r="50"/><path fill="url(#g)" d="M-30-30h25v60h-25z"/><path d="M-20-20h9v9h-9z"/>
       <path fill="rgba(255,255,255,.2)" d="M5-30h25v60h-25z"/><path d="M11-20h9v9h-9z"/>`,
      '100 × 100 mm, 1 piece.',
    ],
    // A clipping path that refers to itself many times must not take forever.
    [
      '',
      `<clipPath id="w">${'<path clip-path="url(#w)" d="M0 0h9v9"/>'.repeat(12)}</clipPath><path clip-path="url(#w)" d="M0 0h20v10h-20z"/>`,
      'Left out of your SVG: a clipping path.',
    ],
  ];
  const jobs = cases.map(async ([page, inner], i): Promise<[string, Values]> => {
    const image = join(folder, `page${i}.svg`);
    await writeFile(image, `<svg xmlns="http://www.w3.org/2000/svg" ${page}>${inner}</svg>`);
    return ['cut_files', { image }];
  });
  const done = await runMakers(await Promise.all(jobs));
  for (const [i, [, , said]] of cases.entries())
    expect(done[i]!.reply.summary ?? done[i]!.reply.error).toContain(said);
  expect(done.at(-1)!.seconds).toBeLessThan(9);
});
