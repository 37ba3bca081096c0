import { readFonts } from '../../src/cutlib/back/fonts.js';
import { check } from '../../src/cutlib/core/cut2d/check.js';
import { svg } from '../../src/cutlib/core/cut2d/svg.js';
import { bbox, offset, toRings, type Shape } from '../../src/cutlib/core/geom.js';
import { fitText, setFontBytes } from '../../src/cutlib/core/text.js';

export interface Measured {
  what: string;
  ms: number;
  /** The same work with nothing around it. */
  bare: number;
  than: string;
}

const RUNS = 15;

/** The middle time of a few runs, after one that only warms up. */
function middle(run: () => unknown): number {
  run();
  const times = Array.from({ length: RUNS }, () => {
    const from = performance.now();
    run();
    return performance.now() - from;
  });
  return times.sort((a, b) => a - b)[RUNS >> 1];
}

export function cutFiles(): Measured[] {
  setFontBytes(readFonts());
  const word = (): Shape => fitText('Congratulations!', 'great-vibes', 0, 0, 200, 60);
  const letters = word();
  const outlined = offset(letters, 2.5);
  const { w, h, x, y } = bbox(outlined);
  const rings = toRings(outlined, 0.3, 1, 1 - x, 1 - y);
  const file = svg({ W: w + 2, H: h + 2, layers: [{ id: 'a', name: 'A', color: '#000000', rings }] });
  return [
    {
      what: 'Welded word with its outline',
      ms: middle(() => offset(word(), 2.5)),
      bare: middle(() => offset(letters, 2.5)),
      than: 'the outline alone',
    },
    {
      what: 'Check of its cut file',
      ms: middle(() => check(file)),
      bare: middle(() => file.match(/[\d.]+/g)?.map(Number)),
      than: 'reading its numbers',
    },
  ];
}
