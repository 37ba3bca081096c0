/*
 * Tests the checker from both sides: a sheet written by `svg` has to pass, and small handwritten
 * files have to give the expected messages. `file` wraps path data in a sheet of 20 × 12 mm with
 * one layer, and the later tests damage that text by replacing parts of it.
 */
import { describe, expect, it } from 'vitest';
import * as G from '../geom.js';
import type { Sheet } from '../sheet.js';
import { check } from './check.js';
import { svg } from './svg.js';

const D = 'M1 1L11 1L11 11L1 11Z';
/**
 * Passing `inside` replaces the whole path element, and `d` is then ignored.
 */
const file = (
  d: string,
  inside = `<path fill="#ff0000" d="${d}"/>`,
): string => `<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<svg xmlns="http://www.w3.org/2000/svg" version="1.1" width="20mm" height="12mm" viewBox="0 0 20 12">
  <g id="a" fill="#ff0000">
    ${inside}
  </g>
</svg>
`;

describe('the cut-file checker', () => {
  it('accepts what Pelmora writes', () => {
    const rings = G.toRings(G.diff(G.rect(1, 1, 10, 10), G.rect(3, 3, 4, 4)));
    const layers = [{ id: 'layer-1-a', name: 'A', color: '#FF0000', rings }];
    const sheet: Sheet = { W: 12, H: 12, layers };
    expect(check(svg(sheet))).toMatchObject({ ok: true, problems: [], W: 12, layers: [{ id: 'layer-1-a' }] });
  });

  // The two small triangles lie on either side of the area limit: 1 × 0.38 / 2 = 0.19 mm² is a
  // speck, while 1 × 0.4 / 2 = 0.2 mm² is just allowed. The "x" becomes NaN, which counts as
  // outside the sheet.
  it.each([
    // Shapes may touch in a point, and edges may meet end to end.
    [`${D}M11 11L15 11L15 12Z`, []],
    ['M1 1L5 1L5 3ZM5 1L9 1L9 3Z', []],
    [`${D}M5 5L15 5L15 8L5 8Z`, ['edges cross near 5,5 mm', 'edges cross near 15,8 mm']],
    [`${D}M1 1L6 1L6 0Z`, ['edges overlap near 1,1 mm']],
    ['M1 1L2 1L2 1.38L1 1Z', ['a speck of 0.190 mm² at 1,1']],
    ['M1 1L2 1L2 1.4Z', []],
    ['M1 1L11 1L11 11', ['an open path', 'empty']],
    ['L1 1Z', ['bad path data', 'empty']],
    ['M1 1L11 1Z', ['a path with under 3 points', 'empty']],
    ['M1 1L20 1L20 12Z', []],
    ['M1 1L20.01 1L20 12Z', ['goes outside the sheet']],
    ['M1 1L9 xL9 9Z', ['goes outside the sheet']],
  ])('finds the problems of %s', (d, problems) => {
    // Compares the whole list, so an additional problem or another order fails too.
    expect(check(file(d)).problems).toEqual(problems.map((problem) => `layer a: ${problem}`));
  });

  it.each([
    [file(D).replace('<?xml', ' <?xml'), 'no XML header'],
    [file(D).replace('</svg>', '<!-- TRANSFORM --></svg>'), 'a transform'],
    [file(D).replace('</svg>', '<Image/></svg>'), 'a picture, text, style or reference'],
    [file(D).replace('20mm', '20'), 'width/height not in mm'],
    [file(D).replace('0 0 20 12', '0 0 40 24'), 'viewBox is not 0 0 W H (1 unit = 1 mm)'],
    [file(D).replace('  <g', 'x<g'), 'something between the layers'],
    [file(D).replace('</svg>', 'x</svg>'), 'something other than layers of paths in the SVG'],
    [file(D).replace('</svg>', ''), 'no layers'],
    [file(D).replace('id="a"', ''), 'a layer without its own id'],
    [file(D, `<path fill="#ff0000" d="${D}" stroke-width="1"/>`), 'other attributes (d,fill,stroke-width)'],
  ])('reports what is wrong with a file: %#', (text, problem) => {
    const { ok, problems } = check(text);
    expect(ok).toBe(false);
    // Looks for one message among all, because a single change can cause several problems.
    expect(problems.join('\n')).toContain(problem);
  });

  it('stops if the file is no SVG, and after forty problems', () => {
    // The missing `<svg>` replaces the problems found before it, including the one about the
    // transform.
    expect(check('transform').problems).toEqual(['no <svg>']);
    expect(check(file('M1 1L11 1Z'.repeat(99))).problems).toHaveLength(40);
  });
});
