import type { VNode } from 'preact';
import { el } from '../../base/page/draw.js';

/** Pixel art: rows are separated by spaces, and each letter is a color in `COLORS`. A dot is transparent. */
const SIGNS = {
  coin: '...aaaaaa... .aabbbbbbaa. .abwwbbbbba. abwbbaabbbba abbbaaaabbda abbbaabbbbda abbbbaaabbda abbbbbaaabda abbbaaaabbda .abbbaabdda. .aabdddddaa. ...aaaaaa...',
  sheet:
    'aaaaaaaaa. awwwwwwwa. awllllwwa. awwwwwwwa. awggggwwa. awwwwwwwa. awggggaaaa awwwwabbba aaaaaabbba .....abbba .....aaaaa',
  model:
    '.....aa..... ...aabbaa... .aabbbbbbaa. abbbbbbbbbba adabbbbbbaea addaabbaaeea adddddaeeeea adddddeeeeea adddddeeeeea .aadddeeeaa. ...aadeaa... .....aa.....',
  printer:
    'aaaaaaaaaaaa agggggggggga aaaaaaaaaaaa awwwaggawwwa awwwwaawwwwa awwwwbbwwwwa awwwwwwwwwwa awwrrrrrrwwa awwrrrrrrwwa aaaaaaaaaaaa aggggggbbgga aaaaaaaaaaaa',
  tick: '..........aa .........afa ........affa .aa....affa. affa..affa.. afffaaffa... .affffffa... ..affffa.... ...affa..... ....aa......',
  box: '.aaaaaaaaaa. akekkbbkkkea akkkkbbkkkka aaaaaaaaaaaa akkkkbbkkkka akkkkbbkkkka akkkkkkkkkka akkkkkkkwwka akkkkkkkwwka aaaaaaaaaaaa',
  truck:
    'aaaaaaaa.... alllllla.... allllllaaaa. allwwllassa. allllllassaa allllllallla allllllallla aagaaaaaagaa .aga...aga.. ..a.....a...',
  star: '.....aa..... .....aba.... ....abba.... aaaaabbbaaaa abbbbbbbbbba .aabbbbbbaa. ...abbbba... ..abbbbbba.. ..abbaabba.. .aba....aba. .aa......aa.',
  moon: '....aaaa.... ..aabbaa.... .abbba...... .abba....... abbba....... abbba......a abbbba....aa .abbbbaaaaba .abbbbbbbba. ..aabbbbaa.. ....aaaa....',
  spool:
    'aaa......aaa aga......aga agaaaaaaaaga agffffffffga agffffffffga agffffffffga agffffffffga agaaaaaaaaga aga......aga aaa......aaa',
};
export type Sign = keyof typeof SIGNS;

const COLORS: Record<string, string> = {
  a: '#1f2747',
  b: '#f3b544',
  d: '#9a641a',
  e: '#7d5124',
  f: '#43874b',
  g: '#9495a2',
  k: '#c08a4e',
  l: '#3f6fc4',
  r: '#c9482f',
  s: '#a8bde1',
  w: '#fffaf1',
};

const pathCache = new Map<Sign, [color: string, path: string][]>();

function paths(sign: Sign): [color: string, path: string][] {
  const cachedPaths = pathCache.get(sign);
  if (cachedPaths) return cachedPaths;
  const byColor: Record<string, string> = {};
  for (const [y, row] of SIGNS[sign].split(' ').entries())
    for (const { 0: run, index: x } of row.matchAll(/([a-z])\1*/g))
      byColor[run[0]!] = `${byColor[run[0]!] ?? ''}M${x} ${y}h${run.length}v1h-${run.length}z`;
  const colorPaths = Object.entries(byColor).map(([letter, path]): [string, string] => [
    COLORS[letter]!,
    path,
  ]);
  pathCache.set(sign, colorPaths);
  return colorPaths;
}

/** An icon of 12 × 12 pixels. `scale` is the size of such a pixel on the screen. */
export function sign(name: Sign, scale = 2): VNode {
  const rows = SIGNS[name].split(' ');
  const [wide, high] = [rows[0]!.length, rows.length];
  return el(
    'svg',
    {
      class: 'shop-sign',
      viewBox: `${(wide - 12) / 2} ${(high - 12) / 2} 12 12`,
      width: 12 * scale,
      height: 12 * scale,
      'shape-rendering': 'crispEdges',
      'aria-hidden': 'true',
    },
    paths(name).map(([fill, d]) => el('path', { key: fill, fill, d })),
  );
}

/** Drawn, because the arrow characters of system fonts look different on each system. */
export function arrow(to: 'left' | 'right'): VNode {
  const d = to === 'right' ? 'M0 0h2v1h2v1h1v1h1v2H5v1H4v1H2v1H0z' : 'M6 0H4v1H2v1H1v1H0v2h1v1h1v1h2v1h2z';
  return el(
    'svg',
    { class: 'shop-arrow', viewBox: '0 0 6 8', width: 6, height: 8, 'aria-hidden': 'true' },
    el('path', { fill: 'currentColor', d }),
  );
}
