/*
 * Bundles the real worker once, then sends SVGs through svgPicture() and looks at what comes back.
 * The first tests decode the PNG and compare its size or its first pixel. The last ones use short
 * texts that expand into enormous drawings, and accept either a picture or the refusal, as long as
 * it comes in time. The bundle has to exist before the first drawing and is deleted at the end.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { svgPicture } from './svg_picture.js';

// Inside the project, so that the worker finds its packages.
const outfile = join(import.meta.dirname, '../../../.cache', `svg_worker-${process.pid}.mjs`);
beforeAll(async () => {
  const entryPoints = [join(import.meta.dirname, 'svg_worker.ts')];
  // Packages stay outside the bundle, so the worker also finds the WebAssembly file of its library
  // in the installed package.
  await build({ entryPoints, outfile, bundle: true, platform: 'node', format: 'esm', packages: 'external' });
});

afterAll(() => rmSync(outfile, { force: true }));

/**
 * The view box is square, so a drawing 480 pixels wide is also 480 high. Without an encoding, the
 * text becomes UTF-8.
 */
const draw = (inside: string, encoding?: BufferEncoding) =>
  svgPicture(
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">${inside}</svg>`, encoding),
    pathToFileURL(outfile),
  );
/**
 * Builds ten levels, each with ten uses of the level before. Element "a;1" uses "a;0" ten times,
 * "a;2" uses "a;1" ten times, and so on, so "a;10" stands for 10^10 copies of the innermost shape.
 */
const nested = (tag: string, inside: (before: number) => string) =>
  Array.from({ length: 10 }, (_, i) => `<${tag} id="a;${i + 1}">${inside(i).repeat(10)}</${tag}>`).join('');

test.each(['utf8', 'latin1'] as const)('a logo in %s is drawn', async (encoding) => {
  const png = await draw(
    '<rect id="Größe" width="50" height="100" fill="#dc1e28"/><text x="55" y="50">Jo</text>',
    encoding,
  );
  const { data, info } = await sharp(png).raw().toBuffer({ resolveWithObject: true });
  expect([info.width, info.height]).toEqual([480, 480]);
  // These are the red, green and blue of the top left pixel, which the rectangle covers: #dc1e28
  // is 220, 30, 40.
  expect([...data.subarray(0, 3)]).toEqual([220, 30, 40]);
});

test.each([
  '<path d="M0 0h100v100H0z" fill="#DC1E28" style="fill:#DC1E28;fill:color(display-p3 0.7923 0.21 0.198);fill-opacity:1;"/>',
  '<path d="M0 0h100v100H0z" style="fill:#DC1E28;fill:color(rec2020 0.8 0.2 0.2)"/>',
  '<circle r="200" fill="oklch(57.293% 0.21913 25.99deg)"/>',
  '<circle r="200" style="fill:lab(48.24 69.33 47.28 / 1)"/>',
  '<circle r="200" fill="var(--fill-0, rgb(220,30,40))"/>',
])('draws the newer colors of design apps, too: %s', async (inside) => {
  // The paths fill the view box, and a circle of radius 200 around the corner at 0,0 covers it
  // too, because its diagonal is only about 141. The first pixel therefore always shows the fill.
  const { data } = await sharp(await draw(inside))
    .raw()
    .toBuffer({ resolveWithObject: true });
  expect([...data.subarray(0, 3)]).toEqual([220, 30, 40]);
});

test.each([
  [
    'parts of parts',
    `<g id="a;0"><path d="M0 0h9v9"/></g>${nested('g', (i) => `<use href="#a;${i}"/>`)}<use href="#a;10"/>`,
  ],
  [
    'patterns in patterns',
    `${nested('pattern', (i) => `<rect width="99" height="99" fill="url(#a;${i})"/>`)}<rect width="99" height="99" fill="url(#a;10)"/>`,
  ],
  [
    'masks named by a style sheet',
    `<style>.m{mask:url("#a;9")}</style>${nested('mask', (i) => `<rect width="99" height="99" mask="url(#a;${i})"/>`)}<rect class="m" width="99" height="99"/>`,
  ],
  [
    'one path in a thousand groups',
    `${'<g opacity=".9">'.repeat(1000)}<path d="M0 0h99v99"/>${'</g>'.repeat(1000)}`,
  ],
  ['no drawing at all', '<rect'],
])('takes little time for %s', async (_what, inside) => {
  const began = Date.now();
  const said = await draw(inside).then(
    (png) => `a picture of ${png.length} bytes`,
    (error: Error) => error.message,
  );
  expect(said).toMatch(/^a picture of \d{2,}|can't be drawn here/);
  // This is time on the clock, while the main limit in svgPicture() is 6 seconds of CPU time, so a
  // busy computer has some room.
  expect(Date.now() - began).toBeLessThan(30_000);
});
