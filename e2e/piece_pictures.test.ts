import { build } from 'esbuild';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { findChromium } from '../src/desktop/back/chromium/find.js';
import type * as Drawer from '../src/personalize/page/drawer.js';
import { SHAPES } from '../src/personalize/core/tables.js';

declare const drawer: typeof Drawer;

test('every shape shows its text in the right color, has a transparent hole and warns of white on white', async () => {
  const { outputFiles } = await build({
    entryPoints: ['src/personalize/page/drawer.ts'],
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'drawer',
  });
  const browser = await chromium.launch({ executablePath: findChromium()!, args: ['--no-sandbox'] });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  await page.addScriptTag({ content: outputFiles[0].text });
  const seen = await page.evaluate((shapes) => {
    const canvas = document.createElement('canvas');
    canvas.width = 300;
    canvas.height = 210;
    const draw = (spec: Drawer.PreviewSpec) => {
      const { lowContrast } = drawer.draw(canvas, spec);
      const { data } = canvas.getContext('2d', { willReadFrequently: true })!.getImageData(0, 0, 300, 210);
      const count = (wanted: string) => {
        let n = 0;
        for (let i = 0; i < data.length; i += 4)
          if (`${data[i]} ${data[i + 1]} ${data[i + 2]} ${data[i + 3]}` === wanted) n++;
        return n;
      };
      return {
        lowContrast,
        red: count('255 0 0 255'),
        alphaAt: (x: number, y: number) => data[(y * 300 + x) * 4 + 3],
      };
    };
    const colors = { base: '#0000ff', text: '#ff0000' };
    const accent = '#00ff00';
    const white = { base: '#ffffff', text: '#ffffff' };
    return {
      wordless: shapes.filter((shape) => {
        const spec = { shape, colors: { ...colors, accent } };
        return draw({ ...spec, texts: ['Ava'] }).red < 100 || draw({ ...spec, texts: [''] }).red > 0;
      }),
      // One point in the tag's hole and one on the tag.
      hole: [64, 90].map((x) => draw({ shape: 'tag', colors }).alphaAt(x, 105) === 255),
      // A raised border has the same color as the letters.
      edged: ['bubble', 'tag', 'charm'].filter((shape) => {
        const spec = { shape, colors, texts: ['Ava'] };
        return draw({ ...spec, border: true }).red > draw(spec).red + 200;
      }),
      warns: [
        draw({ texts: ['Ava'], colors: white }),
        draw({ colors: white }),
        draw({ texts: ['Ava'], colors }),
      ].map(({ lowContrast }) => lowContrast),
    };
  }, SHAPES);
  expect(seen).toEqual({
    wordless: [],
    hole: [false, true],
    edged: ['bubble', 'tag', 'charm'],
    warns: [true, false, false],
  });
});
