import * as cubic from './cubic';
import * as polygon from './polygon';

/** Turns one piece of border into corners, straight lines and the fewest curves between them. */

/**
 * A vertex of the polygon is a corner of the outline if it turns by at least `cornerTurn` (in radians), and if that
 * turn times the shorter adjacent edge (in pixels) reaches `cornerSize`.
 */
let cornerTurn: f64 = 0;
let cornerSize: f64 = 0;
/** For turns of at least `sharpTurn`, SHARP_SIZE times `cornerSize` is enough. */
let sharpTurn: f64 = 0;
const SHARP_SIZE: f64 = 5.0 / 9.0;
/**
 * Two long edges meet in a corner however little they turn, if the turn times the shorter edge reaches FLAT_SIZE
 * times `cornerSize`. Curves stay far below: whatever their radius, the product is about 5 pixels.
 */
const FLAT_SIZE: f64 = 2.5;
/**
 * The pixel grid cuts off corners: a short edge is left between two longer ones. If it has at most this many pixels,
 * the corner is restored.
 */
const BLUNT: f64 = 5;
/** The same limit for two or three short edges in a row, which are left at the tip of a narrow point. */
const BLUNT_TIP: f64 = 12;
/** A corner is moved to where the lines of its two edges meet, but at most by this many pixels. */
const MEETING: f64 = 3;
/** The position of a border point is averaged over this many steps on either side. */
const AROUND: i32 = 4;
/** If no curve reaches this many nodes in a row, farther ones aren't tried. */
const GIVE_UP: i32 = 9;
/** Once a curve has reached a node, curves from other nodes are tried up to this many nodes beyond it. */
const BEYOND: i32 = 6;
const NONE: i32 = 1 << 30;
/** If no curve fits a stretch with up to this many edges, it becomes straight lines with slight corners. */
const FEW: i32 = 3;
/** Steps between the points where a straight line may end. */
const LINE_END: i32 = 6;

export function setUp(corner: f64, size: f64, sharp: f64): void {
  cornerTurn = (corner * Math.PI) / 180;
  cornerSize = size;
  sharpTurn = (sharp * Math.PI) / 180;
  curveCount = 0;
}

/**
 * All curves so far, each with two control points and an end point. The first curve of a piece starts at (startX,
 * startY).
 */
export let curves: Float64Array = new Float64Array(6 << 12);
export let straight: Uint8Array = new Uint8Array(1 << 12);
export let curveCount: i32 = 0;
export let startX: f64 = 0;
export let startY: f64 = 0;
let atX: f64 = 0;
let atY: f64 = 0;

function addCurve(x1: f64, y1: f64, x2: f64, y2: f64, x3: f64, y3: f64, isLine: u8): void {
  if (curveCount === straight.length) {
    const longer = new Float64Array(curves.length * 2);
    longer.set(curves);
    curves = longer;
    const flags = new Uint8Array(straight.length * 2);
    flags.set(straight);
    straight = flags;
  }
  const c = curveCount * 6;
  curves[c] = x1;
  curves[c + 1] = y1;
  curves[c + 2] = x2;
  curves[c + 3] = y2;
  curves[c + 4] = x3;
  curves[c + 5] = y3;
  straight[curveCount++] = isLine;
  atX = x3;
  atY = y3;
}

function addLine(x: f64, y: f64): void {
  const dx = (x - atX) / 3;
  const dy = (y - atY) / 3;
  addCurve(atX + dx, atY + dy, x - dx, y - dy, x, y, 1);
}

// The polygon's edges, without those that cut off corners. Edge k leads from `from[k]` to `to[k]`: both are positions
// on the piece, in half steps. Its line goes through (lx, ly) in the direction (dx, dy).
let edges: i32 = 0;
let from: Int32Array = new Int32Array(0);
let to: Int32Array = new Int32Array(0);
let lx: Float64Array = new Float64Array(0);
let ly: Float64Array = new Float64Array(0);
let dx: Float64Array = new Float64Array(0);
let dy: Float64Array = new Float64Array(0);
/** The vertex at the start of each edge, and one more at the end of the last edge. */
let vx: Float64Array = new Float64Array(0);
let vy: Float64Array = new Float64Array(0);
let isCorner: Uint8Array = new Uint8Array(0);

/** The averaged border points of one stretch, and how far along the stretch each one lies. */
let sx: Float64Array = new Float64Array(0);
let sy: Float64Array = new Float64Array(0);
let along: Float64Array = new Float64Array(0);
let points: i32 = 0;

// The nodes of one stretch. `at` is the border point of each, followed by its direction and its position.
let nodes: i32 = 0;
let at: Int32Array = new Int32Array(0);
let nodeDX: Float64Array = new Float64Array(0);
let nodeDY: Float64Array = new Float64Array(0);
let nodeX: Float64Array = new Float64Array(0);
let nodeY: Float64Array = new Float64Array(0);
/**
 * `line` is the straight edge that the node lies on, counted from 1, or 0. `zones` counts the straight edges whose
 * middle lies before the node: a curve between nodes with different counts would bend a straight edge.
 */
let line: Int32Array = new Int32Array(0);
let zones: Int32Array = new Int32Array(0);
let zone: i32 = 0;
/** The fewest curves found so far from the first node to each node, or NONE. */
let cost: Int32Array = new Int32Array(0);
let before: Int32Array = new Int32Array(0);
let handles: Float64Array = new Float64Array(0);

function makeRoom(vertices: i32, steps: i32): void {
  if (from.length < vertices + 1) {
    const room = vertices * 2 + 16;
    from = new Int32Array(room);
    to = new Int32Array(room);
    lx = new Float64Array(room);
    ly = new Float64Array(room);
    dx = new Float64Array(room);
    dy = new Float64Array(room);
    vx = new Float64Array(room);
    vy = new Float64Array(room);
    isCorner = new Uint8Array(room);
    at = new Int32Array(room * 6);
    nodeDX = new Float64Array(room * 6);
    nodeDY = new Float64Array(room * 6);
    nodeX = new Float64Array(room * 6);
    nodeY = new Float64Array(room * 6);
    line = new Int32Array(room * 6);
    zones = new Int32Array(room * 6);
    cost = new Int32Array(room * 6);
    before = new Int32Array(room * 6);
    handles = new Float64Array(room * 24);
  }
  if (sx.length < steps + 2) {
    sx = new Float64Array(steps * 2 + 2);
    sy = new Float64Array(steps * 2 + 2);
    along = new Float64Array(steps * 2 + 2);
  }
}

let px: Int32Array = new Int32Array(0);
let py: Int32Array = new Int32Array(0);
let steps: i32 = 0;

/**
 * Makes a closed piece start with its polygon's longest edge. The polygon always has a vertex where the piece starts,
 * and until now that was an arbitrary point of the border.
 */
function beginAtLongest(): void {
  let longest: i32 = 0;
  for (let k: i32 = 0; k + 1 < polygon.vertexCount; k++)
    if (polygon.vertices[k + 1] - polygon.vertices[k] > longest)
      longest = polygon.vertices[k + 1] - polygon.vertices[k];
  let first: i32 = 0;
  for (let k: i32 = 0; k + 1 < polygon.vertexCount; k++)
    if (polygon.vertices[k + 1] - polygon.vertices[k] === longest) first = polygon.vertices[k] >> 1;
  const x = new Int32Array(steps + 1);
  const y = new Int32Array(steps + 1);
  for (let i: i32 = 0; i <= steps; i++) {
    const old = (i + first) % steps;
    x[i] = px[old];
    y[i] = py[old];
  }
  px = x;
  py = y;
  polygon.find(px, py, steps + 1);
}

function setEdge(k: i32, a: i32, b: i32): void {
  polygon.fitLine(a, b);
  from[k] = a;
  to[k] = b;
  lx[k] = polygon.lineX;
  ly[k] = polygon.lineY;
  dx[k] = polygon.lineDX;
  dy[k] = polygon.lineDY;
}

let meetX: f64 = 0;
let meetY: f64 = 0;

/**
 * Finds the point where the lines of two edges meet. Returns false if they are almost parallel, or if the point is
 * farther than `most` from (x, y).
 */
function meet(k: i32, l: i32, x: f64, y: f64, most: f64): bool {
  const cross = dx[k] * dy[l] - dy[k] * dx[l];
  if (Math.abs(cross) < 0.03) return false;
  const t = ((lx[l] - lx[k]) * dy[l] - (ly[l] - ly[k]) * dx[l]) / cross;
  meetX = lx[k] + t * dx[k];
  meetY = ly[k] + t * dy[k];
  return (meetX - x) * (meetX - x) + (meetY - y) * (meetY - y) <= most * most;
}

function lengthOf(k: i32): f64 {
  const x = polygon.xAt(to[k]) - polygon.xAt(from[k]);
  const y = polygon.yAt(to[k]) - polygon.yAt(from[k]);
  return Math.sqrt(x * x + y * y);
}

/** Whether the edges k to l - 1 only exist because the pixel grid cut off the corner between their neighbors. */
function isBlunt(before: i32, k: i32, l: i32, after: i32): bool {
  let length: f64 = 0;
  for (let e = k; e < l; e++) length += lengthOf(e);
  const shorter = min(lengthOf(before), lengthOf(after));
  if (length > (l - k === 1 ? BLUNT : BLUNT_TIP) || shorter <= 1.5 * length) return false;
  if (dx[before] * dx[after] + dy[before] * dy[after] >= Math.cos(cornerTurn)) return false;
  for (let e = k; e < l; e++) {
    const place = (from[e] + to[e]) >> 1;
    if (meet(before, after, polygon.xAt(place), polygon.yAt(place), MEETING)) return true;
  }
  return false;
}

function copyEdge(k: i32, l: i32): void {
  from[l] = from[k];
  to[l] = to[k];
  lx[l] = lx[k];
  ly[l] = ly[k];
  dx[l] = dx[k];
  dy[l] = dy[k];
}

/**
 * Takes over the polygon's edges. Short edges that cut off a corner are dropped, and their neighbors are extended
 * until they meet.
 */
function takeEdges(closed: bool): void {
  const found = polygon.vertexCount - 1;
  for (let k: i32 = 0; k < found; k++) setEdge(k, polygon.vertices[k], polygon.vertices[k + 1]);
  edges = 0;
  for (let k: i32 = 0; k < found; k++) {
    let l = k;
    if (edges > 0 && found > 3) {
      const last = closed ? found : found - 1;
      l = min(last, k + 3);
      while (l > k && !isBlunt(edges - 1, k, l, l % found)) l--;
    }
    if (l > k) {
      const middle = (from[k] + to[l - 1]) >> 1;
      to[edges - 1] = middle;
      if (l === found) break;
      from[l] = middle;
      k = l;
    }
    if (edges !== k) copyEdge(k, edges);
    edges++;
  }
  for (let k: i32 = 0; k <= edges; k++) {
    const place = k < edges ? from[k] : to[edges - 1];
    vx[k] = polygon.xAt(place);
    vy[k] = polygon.yAt(place);
    if (!closed && (k === 0 || k === edges)) continue;
    if (meet(k === 0 ? edges - 1 : k - 1, k === edges ? 0 : k, vx[k], vy[k], MEETING)) {
      vx[k] = meetX;
      vy[k] = meetY;
    }
  }
}

function findCorners(closed: bool): void {
  for (let k: i32 = 0; k <= edges; k++) {
    if (!closed && (k === 0 || k === edges)) {
      isCorner[k] = 1;
      continue;
    }
    const a = k === 0 ? edges - 1 : k - 1;
    const b = k === edges ? 0 : k;
    const shorter = min(lengthOf(a), lengthOf(b));
    const turn = Math.abs(Math.atan2(dx[a] * dy[b] - dy[a] * dx[b], dx[a] * dx[b] + dy[a] * dy[b]));
    isCorner[k] =
      turn * shorter >= cornerSize * FLAT_SIZE ||
      (turn >= cornerTurn && turn * shorter >= cornerSize) ||
      (turn >= sharpTurn && turn * shorter >= cornerSize * SHARP_SIZE)
        ? 1
        : 0;
  }
}

/**
 * Smooths `count` border points, starting at the step `first`: each becomes the average of the points around it. In a
 * closed loop, the average includes points beyond its end.
 */
function average(first: i32, count: i32, loop: bool): void {
  points = count;
  for (let i: i32 = 0; i < count; i++) {
    const around = loop ? min(AROUND, steps >> 3) : min(AROUND, min(i, count - 1 - i));
    let x: f64 = 0;
    let y: f64 = 0;
    for (let j = i - around; j <= i + around; j++) {
      const step = (first + j + steps) % steps;
      x += <f64>(px[step] + px[step + 1]);
      y += <f64>(py[step] + py[step + 1]);
    }
    const n = <f64>(4 * around + 2);
    sx[i] = x / n;
    sy[i] = y / n;
    along[i] =
      i === 0
        ? 0
        : along[i - 1] +
          Math.sqrt((sx[i] - sx[i - 1]) * (sx[i] - sx[i - 1]) + (sy[i] - sy[i - 1]) * (sy[i] - sy[i - 1]));
  }
}

/** Whether an edge is a straight line and not part of a curve. Such an edge is much longer than its neighbors. */
function isStraight(k: i32): bool {
  const previous = k > 0 ? k - 1 : edges - 1;
  const next = k + 1 < edges ? k + 1 : 0;
  return lengthOf(k) > 2.5 * max(lengthOf(previous), lengthOf(next));
}

/**
 * Moves the newest node onto the line of its edge. Near the ends of the edge, the averaged points are off the line,
 * toward the adjacent curves.
 */
function straighten(k: i32): void {
  const n = nodes - 1;
  const t = (nodeX[n] - lx[k]) * dx[k] + (nodeY[n] - ly[k]) * dy[k];
  nodeX[n] = lx[k] + t * dx[k];
  nodeY[n] = ly[k] + t * dy[k];
}

function addNode(point: i32, x: f64, y: f64): void {
  const length = Math.sqrt(x * x + y * y);
  if (length === 0 || point < 0 || point >= points) return;
  at[nodes] = point;
  nodeX[nodes] = sx[point];
  nodeY[nodes] = sy[point];
  nodeDX[nodes] = x / length;
  nodeDY[nodes] = y / length;
  line[nodes] = 0;
  zones[nodes] = zone;
  nodes++;
}

/** Adds a node for the corner at one end of a stretch. `edge` is the edge next to it. */
function addEnd(point: i32, x: f64, y: f64, edge: i32): void {
  at[nodes] = point;
  nodeX[nodes] = x;
  nodeY[nodes] = y;
  nodeDX[nodes] = 0;
  nodeDY[nodes] = 0;
  line[nodes] = isStraight(edge) ? edge + 1 : 0;
  zones[nodes] = zone;
  nodes++;
}

/** Adds a node on an edge, with the edge's direction. */
function addOnEdge(k: i32, point: i32, isLine: bool): void {
  const node = nodes;
  addNode(point, dx[k], dy[k]);
  if (nodes === node || !isLine) return;
  straighten(k);
  line[node] = k + 1;
}

/**
 * Adds a node at one end of a straight line, and up to two slightly before it. The adjacent curve may start at any of
 * them, because its exact start isn't known.
 */
function addLineEnd(k: i32, point: i32, inward: i32, room: i32): void {
  if (inward > 0) addOnEdge(k, point, true);
  for (let i: i32 = 1; i <= 2; i++) {
    const back = inward > 0 ? i * LINE_END : (3 - i) * LINE_END;
    if (back < room / 3) addOnEdge(k, point + inward * back, true);
  }
  if (inward < 0) addOnEdge(k, point, true);
}

/** Adds the nodes of one edge. Steps of the piece plus `shift` are points of the stretch. */
function addEdgeNodes(k: i32, shift: i32, first: bool, last: bool): void {
  const a = ((from[k] + 1) >> 1) + shift;
  const b = (to[k] >> 1) + shift;
  if (isStraight(k)) {
    if (!first) addLineEnd(k, a, 1, b - a);
    zone++;
    if (!last) addLineEnd(k, b, -1, b - a);
    return;
  }
  const middle = (a + b) >> 1;
  if (!first) addOnEdge(k, a, false);
  addOnEdge(k, middle, false);
  if (!first && !last) {
    const previous = k > 0 ? k - 1 : edges - 1;
    const next = k + 1 < edges ? k + 1 : 0;
    addNode(
      middle,
      polygon.xAt(to[next]) - polygon.xAt(from[previous]),
      polygon.yAt(to[next]) - polygon.yAt(from[previous]),
    );
  }
  if (!last) addOnEdge(k, b, false);
}

/** Tries to fit a curve from node i to node j, and stores it as the best way to j. */
function reaches(i: i32, j: i32): bool {
  const fits = cubic.fit(
    sx,
    sy,
    along,
    at[i] + 1,
    at[j],
    nodeX[i],
    nodeY[i],
    nodeDX[i],
    nodeDY[i],
    nodeX[j],
    nodeY[j],
    nodeDX[j],
    nodeDY[j],
  );
  if (!fits) return false;
  cost[j] = cost[i] + 1;
  before[j] = i;
  handles[j * 4] = cubic.ax;
  handles[j * 4 + 1] = cubic.ay;
  handles[j * 4 + 2] = cubic.bx;
  handles[j * 4 + 3] = cubic.by;
  return true;
}

/**
 * Finds the fewest curves from the first node to the last. Where the border is too rough for any curve, a short line
 * leads to the next node; the result is then false.
 */
function connect(): bool {
  let smooth: bool = true;
  for (let i: i32 = 0; i < nodes; i++) cost[i] = NONE;
  cost[0] = 0;
  let begin: i32 = 0;
  let reached: i32 = 0;
  for (let curves: i32 = 1; cost[nodes - 1] === NONE; curves++) {
    // Begin with the farthest node. Its curves usually reach farthest, which saves attempts from the other nodes.
    const end = reached;
    for (let i = end; i >= begin; i--) {
      if (cost[i] !== curves - 1) continue;
      const farthest = connectFrom(i, i < end && reached > end ? reached + BEYOND : nodes - 1);
      if (farthest > reached) reached = farthest;
    }
    if (reached === end) {
      reached = lineToNext(end, curves);
      smooth = false;
    }
    while (cost[begin] < curves) begin++;
  }
  return smooth;
}

function lineToNext(i: i32, curves: i32): i32 {
  const j = i + 1;
  const x = (nodeX[j] - nodeX[i]) / 3;
  const y = (nodeY[j] - nodeY[i]) / 3;
  cost[j] = curves;
  before[j] = i;
  handles[j * 4] = nodeX[i] + x;
  handles[j * 4 + 1] = nodeY[i] + y;
  handles[j * 4 + 2] = nodeX[j] - x;
  handles[j * 4 + 3] = nodeY[j] - y;
  return j;
}

/** Tries curves from node i to the nodes after it, up to `last`. Returns the farthest node reached, or 0. */
function connectFrom(i: i32, last: i32): i32 {
  let missed: i32 = 0;
  let farthest: i32 = 0;
  for (let j = i + 1; j < nodes && j <= last; j++) {
    // No curve may pass over the middle of a straight line, or the line would bend.
    if (zones[j] !== zones[i] && (line[i] === 0 || line[i] !== line[j])) break;
    const near = at[j] - at[i] < 2 && j < nodes - 1;
    if (near || cost[j] <= cost[i] + 1) continue;
    if (reaches(i, j)) {
      missed = 0;
      farthest = j;
    } else if (++missed >= GIVE_UP) break;
  }
  return farthest;
}

function addPath(j: i32): void {
  if (before[j] > 0) addPath(before[j]);
  const h = j * 4;
  addCurve(handles[h], handles[h + 1], handles[h + 2], handles[h + 3], nodeX[j], nodeY[j], 0);
}

/**
 * Adds the curves of one stretch, which consists of `count` edges from edge k on. In a closed piece, it may continue
 * past the start of the piece.
 */
function addStretch(k: i32, count: i32): void {
  const end = k + count > edges ? k + count - edges : k + count;
  if (count === 1) {
    addLine(vx[end], vy[end]);
    return;
  }
  const first = (from[k] + 1) >> 1;
  const last = (to[end - 1] >> 1) + (end <= k ? steps : 0);
  average(first, last - first, false);
  nodes = 0;
  zone = 0;
  addEnd(-1, vx[k], vy[k], k);
  for (let i: i32 = 0; i < count; i++) {
    const e = (k + i) % edges;
    addEdgeNodes(e, e < k ? steps - first : -first, i === 0, i === count - 1);
  }
  addEnd(points, vx[end], vy[end], end - 1);
  if (connect() || count > FEW) {
    addPath(nodes - 1);
    return;
  }
  for (let i: i32 = 1; i <= count; i++) {
    const vertex = k + i > edges ? k + i - edges : k + i;
    addLine(vx[vertex], vy[vertex]);
  }
}

/** Adds the curves of a closed piece without corners. */
function addLoop(): void {
  let longest: i32 = 0;
  for (let k: i32 = 1; k < edges; k++) if (lengthOf(k) > lengthOf(longest)) longest = k;
  const first = (from[longest] + to[longest]) >> 2;
  average(first, steps, true);
  nodes = 0;
  zone = 0;
  const isLine = isStraight(longest);
  const half = (to[longest] >> 1) - first;
  addOnEdge(longest, 0, isLine);
  // The loop starts in the middle of its longest edge. If this edge is straight, all other nodes lie after its middle,
  // so `zones` counts it for them.
  if (isLine) zone++;
  if (isLine) addLineEnd(longest, half, -1, half);
  else addOnEdge(longest, half, false);
  const shift = steps - first;
  for (let i: i32 = 1; i < edges; i++) {
    const k = (longest + i) % edges;
    addEdgeNodes(k, k > longest ? -first : shift, false, false);
  }
  const back = ((from[longest] + 1) >> 1) + shift;
  if (isLine) addLineEnd(longest, back, 1, half);
  else addOnEdge(longest, back, false);
  if (isLine) zone++;
  addEnd(points, nodeX[0], nodeY[0], longest);
  nodeDX[nodes - 1] = nodeDX[0];
  nodeDY[nodes - 1] = nodeDY[0];
  startX = atX = nodeX[0];
  startY = atY = nodeY[0];
  connect();
  addPath(nodes - 1);
}

/** Fits one piece of border and adds its curves to `curves`. */
export function add(x: Int32Array, y: Int32Array, count: i32, closed: bool): void {
  px = x;
  py = y;
  steps = count - 1;
  polygon.find(px, py, count);
  if (closed) beginAtLongest();
  makeRoom(polygon.vertexCount, steps);
  takeEdges(closed);
  if (closed && edges < 3) {
    addSteps();
    return;
  }
  findCorners(closed);
  let corner: i32 = 0;
  while (corner < edges && isCorner[corner] === 0) corner++;
  if (corner === edges) {
    addLoop();
    return;
  }
  startX = atX = vx[corner];
  startY = atY = vy[corner];
  let k = corner;
  let passed: i32 = 0;
  for (let i: i32 = 1; i <= edges; i++) {
    const vertex = corner + i > edges ? corner + i - edges : corner + i;
    if (isCorner[vertex] === 0 && i < edges) continue;
    addStretch(k, i - passed);
    passed = i;
    k = vertex === edges ? 0 : vertex;
  }
}

/** Adds the outline of a speck that is too small for curves, exactly along its pixels. */
function addSteps(): void {
  startX = atX = <f64>px[0];
  startY = atY = <f64>py[0];
  for (let i: i32 = 1; i <= steps; i++) {
    const goesOn =
      i < steps && px[i + 1] - px[i] === px[i] - px[i - 1] && py[i + 1] - py[i] === py[i] - py[i - 1];
    if (!goesOn) addLine(<f64>px[i], <f64>py[i]);
  }
}
