import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { FONTS } from './fonts.js';

test.each(FONTS)('the 3D engine and every page use the same font file for $label', ({ id, label, file }) => {
  expect(readFileSync('src/engine/blender/kit/glyphs.py', 'utf8')).toContain(
    `'${id}': ('${label}', '${file}')`,
  );
  expect(readFileSync('src/base/page/letterings.css', 'utf8')).toMatch(
    new RegExp(`'plmf-${id}';\\s+src: url\\('../../engine/blender/fonts/${file}'\\)`),
  );
});
