import { inflateSync } from 'node:zlib';
import { describe, expect, it } from 'vitest';
import { boxes, env, type Box } from '../fixtures/env.js';
import { findBackground } from './background.js';
import { keyColour, type Rgb } from './color.js';
import { BG } from './labels.js';
import { options } from './options.js';
import { EMPTY_MSG, quantize } from './quantize.js';
import { flattenSub } from './shapes.js';
import { vectorize } from './vector_core.js';

const WHITE: Rgb = [255, 255, 255];
const RED: Rgb = [220, 30, 40];
const BLUE: Rgb = [30, 90, 200];

it('replaces invalid form values', () => {
  expect(options({ colors: '6.6 or so', size: 'abc', preset: 'Sticker', contour_mm: 99 })).toEqual({
    preset: 'logo',
    colors: 7,
    size: 100,
    contour_mm: 15,
    background: 'remove',
    detail: 'normal',
    engine: 'auto',
  });
  expect(options('nothing').colors).toBe(4);
});

describe('colors', () => {
  it.each<[string, Rgb, Rgb, string]>([
    ['white', WHITE, RED, 'color'],
    ['black', [0, 0, 0], WHITE, 'color'],
  ])('a plain background is found and left out: %s', (_, ground, ink, mode) => {
    const { rgba, w, h } = boxes(200, 100, ground, [50, 20, 100, 60, ink]);
    const bg = findBackground(rgba, w, h);
    expect(bg.mode).toBe(mode);
    const { labels, palette } = quantize(rgba, w, h, bg, 4, false);
    expect(palette).toEqual([ink]);
    expect(labels.filter((label) => label !== BG)).toHaveLength(6000);
    expect(quantize(rgba, w, h, bg, 4, true).palette).toHaveLength(2);
  });

  it('pale colors on white paper are colors of the design', () => {
    const pale: Rgb[] = [
      [255, 241, 214],
      [247, 198, 208],
      [207, 232, 247],
    ];
    const drawn = pale.map((ink, i): Box => [20 + 60 * i, 20, 50, 60, ink]);
    const { rgba, w, h } = boxes(200, 200, WHITE, ...drawn, [20, 120, 160, 60, [28, 44, 91]]);
    const { palette } = quantize(rgba, w, h, findBackground(rgba, w, h), 6, false);
    expect(palette).toEqual(expect.arrayContaining(pale));
  });

  it('a gray band between black and white is dropped as their blurred edge, but a black outline around red is kept', () => {
    const gray = boxes(200, 200, WHITE, [49, 49, 102, 102, [128, 128, 128]], [50, 50, 100, 100, [0, 0, 0]]);
    const outlined = boxes(200, 200, WHITE, [48, 48, 104, 104, [10, 10, 10]], [50, 50, 100, 100, RED]);
    const colorsOf = ({ rgba, w, h }: typeof gray) =>
      quantize(rgba, w, h, findBackground(rgba, w, h), 4, false).palette.length;
    expect(colorsOf(gray)).toBe(1);
    expect(colorsOf(outlined)).toBe(2);
  });

  it('the key color is far from every color of the palette', () => {
    expect(keyColour([[255, 0, 255]])).toEqual([0, 255, 0]);
    expect(keyColour([BLUE])).not.toEqual([0, 0, 255]);
  });
});

/** Returns a picture of a red disc with antialiased edges. */
function disc(px: number): ReturnType<typeof boxes> {
  const picture = boxes(px, px, WHITE);
  for (let y = 0; y < px; y++)
    for (let x = 0; x < px; x++) {
      const far = Math.hypot(x + 0.5 - px / 2, y + 0.5 - px / 2) - 0.4 * px;
      const ink = Math.min(1, Math.max(0, 0.5 - far));
      picture.rgba.set(
        RED.map((c) => Math.round(255 + (c - 255) * ink)),
        4 * (y * px + x),
      );
    }
  return picture;
}

describe('Image to SVG', () => {
  it.each([150, 300, 420, 500, 640])('a disc of %d pixels is drawn with a few curves', (px) => {
    const { stats } = vectorize(disc(px), { size: 100 }, env());
    expect(stats.nodes).toBeLessThan(20);
  });

  it('a red rectangle of 100 × 50 mm becomes one layer on a sheet of 102 × 52 mm', () => {
    const said: string[] = [];
    const picture = boxes(600, 400, WHITE, [100, 100, 400, 200, RED]);
    const made = vectorize(picture, { size: 100 }, { ...env(), progress: (text) => said.push(text) });
    expect(made.svg).toContain('width="102mm" height="52mm" viewBox="0 0 102 52"');
    expect(made.svg.match(/<g [^>]*>/g)).toEqual([
      '<g id="color-1-red" fill="#dc1e28" fill-rule="evenodd" stroke="none">',
    ]);
    expect(
      made.svg
        .match(/ d="([^"]+)"/)![1]
        .match(/\d+ \d+/g)!
        .sort(),
    ).toEqual(['1 1', '1 51', '101 1', '101 51']);
    expect(made.stats).toMatchObject({ size_mm: [100, 50], sheet_mm: [102, 52], dxf_loops: 1, nodes: 4 });
    expect(made.summary.split('\n')[0]).toBe('- 100 × 50 mm (3.94 × 1.97 in), 1 color: red.');
    expect(made.summary).not.toContain('small');
    expect(said).toEqual([
      'Getting your picture ready',
      'Finding the background and colors',
      'Cleaning up specks',
      'Tracing the shapes',
      'Writing the SVG, DXF and PNG',
    ]);
  });

  it('a photographed drawing loses all of its unevenly lit paper, but none of its pale colors', () => {
    const photo = boxes(400, 300, WHITE, [60, 60, 120, 160, BLUE], [230, 60, 120, 160, [247, 198, 208]]);
    for (let i = 0; i < photo.rgba.length; i += 4) {
      const [x, y] = [(i / 4) % 400, Math.floor(i / 1600)];
      const light = 0.95 - 0.3 * (x / 400) ** 2 - 0.1 * (y / 300);
      for (let c = 0; c < 3; c++) photo.rgba[i + c] *= light;
    }
    const { stats } = vectorize(photo, { size: 290 }, env());
    expect(stats).toMatchObject({ colors: 2, shapes: 2, size_mm: [290, 160] });
  });

  it('a thin line comes out equally wide on a transparent and on a white background', () => {
    const half: Rgb = [238, 143, 148];
    const drawn = boxes(
      400,
      300,
      WHITE,
      [40, 40, 320, 100, RED],
      [99, 200, 12, 60, half],
      [100, 200, 10, 60, RED],
    );
    const clear = { ...drawn, rgba: drawn.rgba.slice() };
    for (let i = 0; i < clear.rgba.length; i += 4) {
      const green = drawn.rgba[i + 1];
      clear.rgba.set([...RED, green === 255 ? 0 : green === half[1] ? 127 : 255], i);
    }
    expect(vectorize(clear, { size: 100 }, env()).svg).toBe(vectorize(drawn, { size: 100 }, env()).svg);
  });

  it('a translucent part gets the color that it has on white, and a soft shadow is dropped', () => {
    const picture = boxes(400, 200, [0, 0, 0], [50, 50, 100, 100, RED], [200, 50, 150, 100, BLUE]);
    for (let i = 0; i < 400 * 200; i++) {
      const [x, y] = [i % 400, Math.floor(i / 400)];
      const fromRed = Math.hypot(Math.max(50 - x, 0, x - 149), Math.max(50 - y, 0, y - 149));
      const isBlue = x >= 200 && x < 350 && y >= 50 && y < 150;
      if (fromRed > 0) picture.rgba[4 * i + 3] = isBlue ? 102 : Math.max(0, 190 - 6 * fromRed);
    }
    const { stats } = vectorize(picture, {}, env());
    expect(stats).toMatchObject({ palette: ['#a5bde9', '#dc1e28'], shapes: 2 });
  });

  it('the dot of a small i and the hole of a small letter are kept, but dust of the same size is dropped', () => {
    const black: Rgb = [20, 20, 20];
    const picture = boxes(
      2000,
      500,
      WHITE,
      [100, 50, 1800, 200, black],
      [300, 400, 5, 35, black],
      [300, 390, 5, 5, black],
      [320, 400, 15, 20, black],
      [325, 405, 5, 5, WHITE],
      [1500, 420, 5, 5, black],
    );
    const { stats } = vectorize(picture, { size: 100 }, env());
    expect(stats).toMatchObject({ shapes: 5, specks: 1 });
  });

  it('a small part with its own color is kept', () => {
    const heart = boxes(600, 600, WHITE, [20, 20, 560, 560, BLUE], [290, 290, 24, 24, RED]);
    expect(vectorize(heart, {}, env()).stats.palette).toEqual(['#1e5ac8', '#dc1e28']);
  });

  const badge: Box[] = [
    [100, 100, 300, 200, [20, 20, 20]],
    [150, 150, 100, 100, [60, 55, 50]],
    [280, 150, 80, 100, BLUE],
  ];

  it('a sticker gets a magenta cut line and is white inside it and transparent outside', () => {
    const made = vectorize(boxes(500, 400, WHITE, ...badge), { preset: 'sticker', contour_mm: 3 }, env());
    expect(made.svg).toContain('<g id="cut-line" fill="none" stroke="#ff00ff" stroke-width="0.25">');
    expect(made.dxf).toContain('\r\nCUT-LINE\r\n');
    expect(made.summary).toMatch(/^- Cut line 3 mm \(0\.12 in\) around it, in magenta\. Sticker 106/m);
    const {
      png_px: [w, h],
    } = made.stats;
    const idat = Buffer.from(made.png).indexOf('IDAT') + 4;
    const rows = inflateSync(made.png.subarray(idat));
    const pixel = (x: number, y: number) => [...rows.subarray(y * (w * 4 + 1) + 1 + x * 4).subarray(0, 4)];
    expect(pixel(0, 0)).toEqual([0, 0, 0, 0]);
    expect(pixel(w >> 1, Math.round((h * 2.5) / 75))).toEqual([255, 255, 255, 255]);
    expect(pixel(w >> 1, h >> 1)[3]).toBe(255);
  });

  it.each([
    [300, 300],
    [400, 400],
    [200, 60],
  ])('a sticker of %d pixels and %d mm has the chosen space all around', (px, size) => {
    const { svg, stats } = vectorize(disc(px), { preset: 'sticker', size, contour_mm: 1 }, env());
    const outline = (layer: string): [number, number][] => {
      const d = new RegExp(`id="${layer}.*? d="M([^"]+)Z"`, 's').exec(svg)![1]!;
      const pts = Float64Array.from(d.split(/[C ]+/), Number);
      const flat = flattenSub({ spline: true, pts }, 0.0005);
      return Array.from({ length: flat.length / 2 }, (_, i) => [flat[2 * i]!, flat[2 * i + 1]!]);
    };
    const edge = outline('color-1');
    const spaces = outline('cut-line').map(([x, y]) =>
      Math.min(...edge.map(([ex, ey]) => Math.hypot(ex - x, ey - y))),
    );
    expect(Math.min(...spaces)).toBeGreaterThan(0.7);
    expect(stats.sheet_mm[0]).toBeLessThan(size + 4.5);
  });

  it("a sticker's cut line also goes around a hair-thin line", () => {
    const drawn = boxes(1000, 300, WHITE, [400, 100, 100, 100, RED], [100, 149, 800, 1, RED]);
    const { stats } = vectorize(drawn, { preset: 'sticker', size: 40, contour_mm: 3 }, env());
    expect(stats.sheet_mm[0]).toBeCloseTo(48, 0);
  });

  it('a sticker whose cut line fails is returned without it, and the summary says so', () => {
    const { wasm, imagetracer, deflate } = env();
    let calls = 0;
    const failing = {
      ...wasm!,
      plm_trace: (...a: [number, number, number]) => (calls++ ? 7 : wasm!.plm_trace(...a)),
    };
    const made = vectorize(
      boxes(500, 400, WHITE, ...badge),
      { preset: 'sticker' },
      { wasm: failing, imagetracer: null, deflate },
    );
    expect(made.svg).not.toContain('cut-line');
    expect(made.summary).toMatch(/cut line couldn't be made/);
    expect(made.summary).toMatch(/PNG see-through/);
    expect(imagetracer).not.toBeNull();
  });

  it('layers with the same color name are numbered, starting with the largest', () => {
    const made = vectorize(
      boxes(500, 400, WHITE, [100, 100, 300, 200, [20, 20, 20]], [150, 150, 100, 100, [45, 10, 20]]),
      { detail: 'more', preset: 'cut' },
      env(),
    );
    expect(made.svg.match(/(?<=<g id=")[^"]+/g)).toEqual(['color-1-black', 'color-2-black-2']);
    expect(made.dxf).toContain('\r\nCOLOR-2-BLACK-2\r\n');
    expect(made.summary).toContain('2 colors, each on its own layer: black, black.');
  });

  it('the fallback tracer is used if the main one fails, unless the main one is forced', () => {
    const picture = boxes(300, 200, WHITE, [50, 50, 200, 100, RED]);
    const broken = { ...env(), wasm: { ...env().wasm!, plm_trace: () => 3 } };
    expect(vectorize(picture, {}, broken).stats.engine).toBe('imagetracer');
    expect(() => vectorize(picture, { engine: 'vtracer' }, broken)).toThrow('vtracer failed 3');
    expect(() => vectorize(picture, {}, { ...broken, imagetracer: null })).toThrow('no tracer available');
    expect(vectorize(picture, { engine: 'vtracer' }, { ...env(), wasm: null }).stats.engine).toBe(
      'imagetracer',
    );
  });

  it('a sideways photo is turned upright, and unreadable or empty pictures are refused', () => {
    const picture = boxes(300, 200, WHITE, [50, 50, 200, 100, RED]);
    const upright = vectorize({ ...picture, orientation: 6 }, {}, env());
    expect(upright.stats.size_mm).toEqual([50, 100]);
    expect(upright.summary).toContain('Your picture is small (200 × 300 px)');
    expect(() => vectorize({ ...picture, h: 201 }, {}, env())).toThrow("That picture can't be read.");
    expect(() => vectorize(boxes(300, 200, WHITE), {}, env())).toThrow(EMPTY_MSG);
  });
});
