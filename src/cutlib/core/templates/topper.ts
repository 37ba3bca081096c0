import type { Shape } from '../geom.js';
import type { DesignLayer, TemplateKit } from '../helpers.js';

export interface Topper {
  top: string;
  back: string;
  /** Stars or hearts next to the text. */
  extras?: Shape[];
  /** Number of stakes. */
  n?: number;
}

/** Returns a cake topper: a text on a solid backing, with stakes to push into the cake. */
export function topper(
  { G, L, backing, joinAll, onStakes }: TemplateKit,
  words: Shape,
  { top, back, extras = [], n = 2 }: Topper,
): DesignLayer[] {
  const front = G.union(words, ...extras);
  if (front.length === 0) return [];
  const behind = joinAll(backing(front, 2.6, 1.2), 4);
  return [L('Backing and stakes', back, onStakes(behind, { n, w: 6, len: 70 })), L('Top layer', top, front)];
}

/**
 * Places each line as close to the one above as their letters allow. If two lines met at a single narrow point, the
 * lower one would break off.
 */
export function stacked({ G, clear }: TemplateKit, ...lines: Shape[]): Shape {
  const [first = [], ...others] = lines.filter((line) => line.length > 0);
  return others.reduce((above, line) => {
    const over = G.bbox(above);
    const start = G.move(line, 0, over.y1 - 0.3 * G.bbox(line).h - G.bbox(line).y);
    return G.union(above, clear(start, above, [0, 1]));
  }, first);
}
