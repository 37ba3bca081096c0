interface Edge {
  top: number;
  bottom: number;
  /** x at the upper end, and how much it changes per pixel of y. */
  x: number;
  slope: number;
}

const SUB_ROWS = 4;

/**
 * Fills closed polygons by the even-odd rule, with soft edges. Their points are in pixels: x, y, x, y, … `paint` is
 * called for each pixel that is touched, with its index and the share that is covered, up to 1.
 */
export function fillPolys(
  polygons: readonly ArrayLike<number>[],
  width: number,
  height: number,
  paint: (index: number, coverage: number) => void,
): void {
  const edges = polygons.flatMap(edgesOf).sort((a, b) => a.top - b.top);
  const sums = new Float32Array(width);
  let next = 0;
  let active: Edge[] = [];

  for (let y = 0; y < height && (next < edges.length || active.length > 0); y++) {
    let touched = false;
    for (let k = 0; k < SUB_ROWS; k++) {
      const at = y + (k + 0.5) / SUB_ROWS;
      while (next < edges.length && edges[next].top <= at) active.push(edges[next++]);
      active = active.filter((edge) => edge.bottom > at);
      const xs = active.map((edge) => edge.x + (at - edge.top) * edge.slope).sort((a, b) => a - b);
      for (let i = 1; i < xs.length; i += 2) {
        const from = Math.max(0, xs[i - 1]);
        const to = Math.min(width, xs[i]);
        if (to <= from) continue;
        cover(sums, from, to);
        touched = true;
      }
    }
    if (!touched) continue;
    for (let x = 0; x < width; x++) {
      if (sums[x] > 0) paint(y * width + x, Math.min(1, sums[x]));
    }
    sums.fill(0);
  }
}

function edgesOf(points: ArrayLike<number>): Edge[] {
  const out: Edge[] = [];
  const n = points.length;
  for (let i = 0; i < n; i += 2) {
    const [x0, y0, x1, y1] = [points[i], points[i + 1], points[(i + 2) % n], points[(i + 3) % n]];
    if (y0 === y1) continue;
    const slope = (x1 - x0) / (y1 - y0);
    out.push(y0 < y1 ? { top: y0, bottom: y1, x: x0, slope } : { top: y1, bottom: y0, x: x1, slope });
  }
  return out;
}

/** Adds one sub-row's span to the pixels that it touches. */
function cover(sums: Float32Array, from: number, to: number): void {
  const [first, last] = [Math.floor(from), Math.floor(to)];
  if (first === last) {
    sums[first] += (to - from) / SUB_ROWS;
    return;
  }
  sums[first] += (first + 1 - from) / SUB_ROWS;
  for (let x = first + 1; x < last; x++) sums[x] += 1 / SUB_ROWS;
  if (last < sums.length) sums[last] += (to - last) / SUB_ROWS;
}
