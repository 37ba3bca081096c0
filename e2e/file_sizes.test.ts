import { spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { deflateSync } from 'node:zlib';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { hasApt, SYSTEM_PYTHON } from '../build/apt.js';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import { readFonts } from '../src/cutlib/back/fonts.js';
import { files } from '../src/cutlib/core/job.js';
import { setFontBytes } from '../src/cutlib/core/text.js';
import { findChromium } from '../src/desktop/back/chromium/find.js';
import { vectorize } from '../src/vector/core/vector_core.js';
import { boxes, env } from '../src/vector/fixtures/env.js';

/** Returns files for cutters, each with the size in mm that the design must have in other programs. */
function designs() {
  setFontBytes(readFonts());
  const picture = boxes(600, 400, [255, 255, 255], [100, 100, 400, 200, [220, 30, 40]]);
  const traced = vectorize(picture, { size: 100 }, env());
  const drawn = files('key-bag-tag', {}, 90, deflateSync);
  return [
    { name: 'traced', svg: traced.svg, dxf: traced.dxf, longest: 100 },
    { name: 'drawn', svg: drawn.svg, dxf: drawn.dxf, longest: 90 },
  ];
}

const PX_PER_MM = 96 / 25.4;

test('cut files open in a browser at their real size', async () => {
  const browser = await chromium.launch({ executablePath: findChromium()!, args: ['--no-sandbox'] });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const dir = tempDir();
  for (const { name, svg, longest } of designs()) {
    const file = join(dir, `${name}.svg`);
    writeFileSync(file, svg);
    await page.goto(`file://${file}`);
    const sides = await page.evaluate(() => {
      const shapes = [...document.querySelectorAll('path')].map((path) => path.getBoundingClientRect());
      const across = (from: 'left' | 'top', to: 'right' | 'bottom') =>
        Math.max(...shapes.map((box) => box[to])) - Math.min(...shapes.map((box) => box[from]));
      return [across('left', 'right'), across('top', 'bottom')];
    });
    expect(Math.max(...sides) / PX_PER_MM, name).toBeCloseTo(longest, 0);
  }
});

const READ = `
import sys, ezdxf
from ezdxf import bbox, units
drawing = ezdxf.readfile(sys.argv[1])
assert not drawing.audit().errors
assert drawing.units == units.MM
print(*bbox.extents(drawing.modelspace()).size)
`;
const python = (...args: string[]) => spawnSync(SYSTEM_PYTHON, args, { encoding: 'utf8' });

// On systems with apt, `npm test` has installed ezdxf.
test.skipIf(!hasApt() && python('-c', 'import ezdxf').status !== 0)(
  'cut files open in a CAD program at their real size',
  () => {
    const dir = tempDir();
    for (const { name, dxf, longest } of designs()) {
      const file = join(dir, `${name}.dxf`);
      writeFileSync(file, dxf, 'latin1');
      const { stdout, stderr } = python('-c', READ, file);
      expect(stderr).toBe('');
      expect(Math.max(...stdout.split(' ').map(Number)), name).toBeCloseTo(longest, 0);
    }
  },
);
