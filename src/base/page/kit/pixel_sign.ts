import type { VNode } from 'preact';
import { el } from '../draw.js';

const INKS: Record<string, string> = {
  n: '#1f2747',
  y: '#f3b544',
  o: '#c9812a',
  r: '#d1432f',
  b: '#2f6bd0',
  g: '#9a98a3',
  w: '#fffaf1',
  p: '#5a9a4a',
  t: '#2f7f80',
  l: '#c3d6ec',
};

/**
 * Draws an icon of 12 by 12 pixels. `rows` has one letter of INKS per pixel, a dot for an empty one, and a | between
 * the rows.
 */
export function pixelSign(rows: string): VNode {
  const paths = new Map<string, string>();
  rows.split('|').forEach((row, y) => {
    for (const { 0: run, index } of row.matchAll(/([a-z])\1*/g))
      paths.set(run[0], `${paths.get(run[0]) ?? ''}M${index} ${y}h${run.length}v1h-${run.length}z`);
  });
  return el(
    'svg.icon',
    { viewBox: '0 0 12 12', width: 24, height: 24, 'aria-hidden': 'true', 'shape-rendering': 'crispEdges' },
    [...paths].map(([ink, d]) => el('path', { fill: INKS[ink], d })),
  );
}
