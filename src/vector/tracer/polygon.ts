/**
 * Finds the polygon with the fewest edges that stays close to one piece of border. Its edges give the directions of
 * the outline, and its vertices are the possible corners.
 *
 * A place is a position on the piece, counted in half steps: even places are grid points, odd ones the midpoints
 * between them. A turn is a grid point where the border changes its direction.
 */

const NEAR: f64 = 0.7;
/** This many steps in one direction may be an edge of their own. */
const LONG: i32 = 3;
/** How many places are tried for a vertex, from the earliest possible one on. This is enough to find every corner. */
const CHOICE: i32 = 16;
const NEVER: i32 = 1 << 30;

/** The piece's grid points. A closed piece ends with its first point. */
let px: Int32Array = new Int32Array(0);
let py: Int32Array = new Int32Array(0);
let steps: i32 = 0;

/**
 * Running sums of x, y, xx, xy and yy over the midpoints of the steps. The difference between two entries is enough
 * to fit a line to the steps between them.
 */
let sums: Float64Array = new Float64Array(0);

let places: Int32Array = new Int32Array(0);
let turns: Int32Array = new Int32Array(0);
let cost: Float64Array = new Float64Array(0);
let before: Int32Array = new Int32Array(0);
/** The fewest edges from each place to the end, or NEVER if the place is not tried for a vertex. */
let ahead: Int32Array = new Int32Array(0);
let placeCount: i32 = 0;
let turnCount: i32 = 0;

/** Result of `find`: the place of each vertex, including the first and the last. */
export let vertices: Int32Array = new Int32Array(0);
export let vertexCount: i32 = 0;

export function xAt(place: i32): f64 {
  const i = place >> 1;
  return (place & 1) === 0 ? <f64>px[i] : <f64>(px[i] + px[i + 1]) * 0.5;
}
export function yAt(place: i32): f64 {
  const i = place >> 1;
  return (place & 1) === 0 ? <f64>py[i] : <f64>(py[i] + py[i + 1]) * 0.5;
}

function prepare(): void {
  if (sums.length < (steps + 1) * 5) {
    sums = new Float64Array((steps + 1) * 10);
    places = new Int32Array((steps + 1) * 4);
    turns = new Int32Array((steps + 1) * 2);
    cost = new Float64Array((steps + 1) * 4);
    before = new Int32Array((steps + 1) * 4);
    ahead = new Int32Array((steps + 1) * 4);
    vertices = new Int32Array((steps + 1) * 4);
  }
  for (let i: i32 = 0; i < steps; i++) {
    const x = xAt(2 * i + 1);
    const y = yAt(2 * i + 1);
    const s = i * 5;
    sums[s + 5] = sums[s] + x;
    sums[s + 6] = sums[s + 1] + y;
    sums[s + 7] = sums[s + 2] + x * x;
    sums[s + 8] = sums[s + 3] + x * y;
    sums[s + 9] = sums[s + 4] + y * y;
  }
  // List the places where a vertex may lie: halfway between two turns, where a slanted line passes exactly, and at a
  // turn next to a longer run.
  placeCount = 0;
  turnCount = 0;
  let last: i32 = 0;
  let beforeLast: i32 = 0;
  places[placeCount++] = 0;
  for (let i: i32 = 1; i <= steps; i++) {
    const end = i === steps;
    if (!end && px[i + 1] - px[i] === px[i] - px[i - 1] && py[i + 1] - py[i] === py[i] - py[i - 1]) continue;
    if (last > 0 && (i - last >= LONG || last - beforeLast >= LONG)) places[placeCount++] = 2 * last;
    places[placeCount++] = last + i;
    if (!end) turns[turnCount++] = i;
    beforeLast = last;
    last = i;
  }
  places[placeCount++] = 2 * steps;
}

/**
 * Returns how far the border is from the straight line between two places: the mean squared distance of its steps'
 * midpoints.
 */
function spread(from: i32, to: i32): f64 {
  const a = ((from + 1) >> 1) * 5;
  const b = (to >> 1) * 5;
  const n = <f64>((b - a) / 5);
  if (n < 1) return 0;
  const x = xAt(from);
  const y = yAt(from);
  let dx = xAt(to) - x;
  let dy = yAt(to) - y;
  const length = Math.sqrt(dx * dx + dy * dy);
  if (length === 0) return 0;
  dx /= length;
  dy /= length;
  const sx = sums[b] - sums[a];
  const sy = sums[b + 1] - sums[a + 1];
  const xx = sums[b + 2] - sums[a + 2] - 2 * x * sx + n * x * x;
  const xy = sums[b + 3] - sums[a + 3] - x * sy - y * sx + n * x * y;
  const yy = sums[b + 4] - sums[a + 4] - 2 * y * sy + n * y * y;
  return (dy * dy * xx - 2 * dx * dy * xy + dx * dx * yy) / n;
}

/** How many more edges than the fewest possible are allowed. */
let spareEdges: i32 = 0;

function search(choice: i32): void {
  countAhead(choice);
  for (let i: i32 = 1; i < placeCount; i++) cost[i] = Infinity;
  cost[0] = 0;
  let firstTurn: i32 = 0;
  for (let i: i32 = 0; i < placeCount - 1; i++) {
    const from = places[i];
    // With a vertex here, the polygon would have too many edges.
    if (cost[i] + <f64>ahead[i] >= <f64>(ahead[0] + 1 + spareEdges)) continue;
    while (firstTurn < turnCount && 2 * turns[firstTurn] - 1 <= from) firstTurn++;
    reach(i, from, firstTurn);
  }
}

export function find(x: Int32Array, y: Int32Array, count: i32): void {
  px = x;
  py = y;
  steps = count - 1;
  prepare();
  spareEdges = 0;
  search(CHOICE);
  // `countAhead` checks edges from their end, and `reach` from their start. An edge that only just passes one check
  // can fail the other. If that leaves no polygon, try all places and allow more edges.
  while (cost[placeCount - 1] === Infinity && spareEdges < steps) {
    spareEdges = 2 * spareEdges + 1;
    search(placeCount);
  }
  vertexCount = 0;
  for (let i = placeCount - 1; i > 0; i = before[i]) vertices[vertexCount++] = places[i];
  vertices[vertexCount++] = 0;
  for (let i: i32 = 0, j = vertexCount - 1; i < j; i++, j--) {
    const swapped = vertices[i];
    vertices[i] = vertices[j];
    vertices[j] = swapped;
  }
}

// The directions from (x0, y0) that pass near every place checked so far: all those between `low` and `high`.
let x0: f64 = 0;
let y0: f64 = 0;
let lowX: f64 = 0;
let lowY: f64 = 0;
let highX: f64 = 0;
let highY: f64 = 0;
let bound: bool = false;
let farthest: f64 = 0;

/** Narrows the directions to those that also pass near this place. Returns false if none is left. */
function narrow(place: i32): bool {
  const dx = xAt(place) - x0;
  const dy = yAt(place) - y0;
  const r2 = dx * dx + dy * dy;
  if (r2 > farthest) farthest = r2;
  if (r2 <= NEAR * NEAR) return true;
  // Turn (dx, dy) to both sides by the greatest angle at which an edge still passes near this place. NEAR and `cos` are
  // the sine and cosine of this angle, multiplied by the distance. Only directions are compared, so lengths don't matter.
  const cos = Math.sqrt(r2 - NEAR * NEAR);
  const lx = dx * cos + dy * NEAR;
  const ly = dy * cos - dx * NEAR;
  const hx = dx * cos - dy * NEAR;
  const hy = dy * cos + dx * NEAR;
  if (!bound) {
    bound = true;
    lowX = lx;
    lowY = ly;
    highX = hx;
    highY = hy;
    return true;
  }
  if (lowX * hy - lowY * hx < 0 || lx * highY - ly * highX < 0) return false;
  if (lowX * ly - lowY * lx > 0) {
    lowX = lx;
    lowY = ly;
  }
  if (hx * highY - hy * highX > 0) {
    highX = hx;
    highY = hy;
  }
  return true;
}

function lookFrom(place: i32): void {
  x0 = xAt(place);
  y0 = yAt(place);
  bound = false;
  farthest = 0;
}

/** Whether an edge from (x0, y0) to this place passes near every place checked so far. */
function passes(place: i32): bool {
  const dx = xAt(place) - x0;
  const dy = yAt(place) - y0;
  const length2 = dx * dx + dy * dy;
  // An edge must not turn back, as the border does around the end of a thin line.
  if (length2 === 0 || (length2 < farthest && Math.sqrt(length2) + NEAR < Math.sqrt(farthest))) return false;
  return !bound || (lowX * dy - lowY * dx >= 0 && dx * highY - dy * highX >= 0);
}

/** Fills `ahead` by taking the longest possible edges, from the end backward. */
function countAhead(choice: i32): void {
  let end = placeCount - 1;
  let turn = turnCount - 1;
  ahead[end] = 0;
  for (let edges: i32 = 1; end > 0; edges++) {
    const to = places[end];
    lookFrom(to);
    while (turn >= 0 && 2 * turns[turn] + 1 >= to) turn--;
    let first = end - 1;
    let t = turn;
    let open: bool = true;
    for (let j = end - 1; j >= 0 && open; j--) {
      const from = places[j];
      while (open && t >= 0 && 2 * turns[t] > from) {
        const corner = 2 * turns[t];
        open = (corner + 1 >= to || narrow(corner + 1)) && (corner - 1 <= from || narrow(corner - 1));
        t--;
      }
      if (open && passes(from)) first = j;
    }
    for (let j = first; j < end; j++) ahead[j] = j - first < choice ? edges : NEVER;
    end = first;
  }
}

/** Tries every edge that starts at one place. */
function reach(i: i32, from: i32, turn: i32): void {
  lookFrom(from);
  for (let j = i + 1; j < placeCount; j++) {
    const to = places[j];
    // Check the steps before and after each turn between the two places.
    while (turn < turnCount && 2 * turns[turn] < to) {
      const corner = 2 * turns[turn];
      if (corner - 1 > from && !narrow(corner - 1)) return;
      if (corner + 1 < to && !narrow(corner + 1)) return;
      turn++;
    }
    if (cost[i] + 1 >= cost[j] || cost[i] + <f64>ahead[j] >= <f64>(ahead[0] + spareEdges) || !passes(to))
      continue;
    // Among polygons with equally few edges, prefer the one closest to the border.
    const total = cost[i] + 1 + 1e-5 * Math.sqrt(max(0, spread(from, to)));
    if (total < cost[j]) {
      cost[j] = total;
      before[j] = i;
    }
  }
}

/** Result of `fitLine`: a point on the line, and the line's direction. */
export let lineX: f64 = 0;
export let lineY: f64 = 0;
export let lineDX: f64 = 0;
export let lineDY: f64 = 0;

/**
 * Fits a line to the border between two places. In a longer edge, it leaves out two steps at each end, where the
 * corner is rounded.
 */
export function fitLine(from: i32, to: i32): void {
  let first = (from + 1) >> 1;
  let last = to >> 1;
  if (last - first > 8) {
    first += 2;
    last -= 2;
  }
  const n = <f64>(last - first);
  const cx = xAt(to) - xAt(from);
  const cy = yAt(to) - yAt(from);
  const chord = Math.sqrt(cx * cx + cy * cy);
  lineX = (xAt(from) + xAt(to)) / 2;
  lineY = (yAt(from) + yAt(to)) / 2;
  lineDX = chord > 0 ? cx / chord : 1;
  lineDY = chord > 0 ? cy / chord : 0;
  if (n < 3) return;
  const a = first * 5;
  const b = last * 5;
  const mx = (sums[b] - sums[a]) / n;
  const my = (sums[b + 1] - sums[a + 1]) / n;
  const xx = (sums[b + 2] - sums[a + 2]) / n - mx * mx;
  const xy = (sums[b + 3] - sums[a + 3]) / n - mx * my;
  const yy = (sums[b + 4] - sums[a + 4]) / n - my * my;
  const angle = 0.5 * Math.atan2(2 * xy, xx - yy);
  const dx = Math.cos(angle);
  const dy = Math.sin(angle);
  const along = dx * lineDX + dy * lineDY;
  // With only a few steps, the fitted line may run across the edge. Then keep the line between its ends.
  if (Math.abs(along) < 0.8) return;
  lineX = mx;
  lineY = my;
  lineDX = along < 0 ? -dx : dx;
  lineDY = along < 0 ? -dy : dy;
}
