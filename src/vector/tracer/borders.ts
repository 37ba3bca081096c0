/**
 * Walks the borders between pixels of different labels, in pieces from one junction to the next. Each piece is walked
 * only once and used for the shapes on both sides, so neighboring shapes meet without a gap.
 *
 * Directions are 0 east, 1 south, 2 west, 3 north; y points down.
 */

/** The label of everything outside the picture. */
export const OUTSIDE: i32 = 255;

let width: i32 = 0;
let height: i32 = 0;
/** Address of the labels: one byte per pixel, with a frame of OUTSIDE, one pixel wide, around the picture. */
let labels: usize = 0;
/**
 * Address of one byte per grid point, which marks the edges already walked: 1 for the edge going east from the point,
 * 2 for the edge going south, 3 for both.
 */
let walked: usize = 0;

/**
 * Result of the last `walk`: the grid points of the piece, whether it is a closed loop, and the labels on both sides.
 */
export let xs: Int32Array = new Int32Array(1024);
export let ys: Int32Array = new Int32Array(1024);
export let count: i32 = 0;
export let closed: bool = false;
export let leftLabel: i32 = 0;
export let rightLabel: i32 = 0;

/**
 * Sets the picture to walk. `framed` is the address of its labels. The same number of bytes after them must be free,
 * for the marks of walked edges.
 */
export function open(framed: usize, w: i32, h: i32): void {
  width = w;
  height = h;
  labels = framed;
  walked = framed + <usize>((w + 2) * (h + 2));
  memory.fill(walked, 0, <usize>((w + 1) * (h + 1)));
}

/** Returns the label to the left of the edge that leaves the grid point in this direction. */
function left(x: i32, y: i32, direction: i32): i32 {
  const right = direction === 0 || direction === 1 ? 1 : 0;
  const below = direction === 1 || direction === 2 ? 1 : 0;
  return load<u8>(labels + <usize>((y + below) * (width + 2) + x + right));
}

function hasEdge(x: i32, y: i32, direction: i32): bool {
  return left(x, y, direction) !== left(x, y, (direction + 1) & 3);
}

function edges(x: i32, y: i32): i32 {
  let found: i32 = 0;
  for (let d: i32 = 0; d < 4; d++) if (hasEdge(x, y, d)) found++;
  return found;
}

/**
 * Whether pieces end at this grid point, because three or four labels meet there. Two equal labels that face each
 * other diagonally are connected instead (see `onward`).
 */
export function isJunction(x: i32, y: i32): bool {
  const found = edges(x, y);
  if (found < 3) return false;
  return found === 3 || (left(x, y, 0) !== left(x, y, 2) && left(x, y, 1) !== left(x, y, 3));
}

/** Counts the pixels with this label among the 8 × 8 pixels around the grid point. */
function near(label: i32, x: i32, y: i32): i32 {
  let found: i32 = 0;
  const bottom = min(height + 1, y + 4);
  const right = min(width + 1, x + 4);
  for (let row = max(0, y - 3); row <= bottom; row++)
    for (let column = max(0, x - 3); column <= right; column++)
      if (load<u8>(labels + <usize>(row * (width + 2) + column)) === <u8>label) found++;
  return found;
}

/**
 * Returns the direction in which a walk continues at a grid point that isn't a junction. `back` is the direction it
 * came from.
 */
function onward(x: i32, y: i32, back: i32): i32 {
  if (edges(x, y) === 2) {
    for (let d: i32 = 0; d < 4; d++) if (d !== back && hasEdge(x, y, d)) return d;
  }
  const even = left(x, y, 0);
  const odd = left(x, y, 1);
  let joinEven = even === left(x, y, 2);
  // Two labels meet as on a chessboard, and only one of them can stay connected. Choose the one with fewer pixels
  // nearby: it is probably a thin line, which would otherwise break.
  if (joinEven && odd === left(x, y, 3)) joinEven = near(even, x, y) <= near(odd, x, y);
  // Two of the four pixels are connected. The border turns around one of the other two.
  if (joinEven) return back ^ 1;
  return 3 - back;
}

function isWalked(x: i32, y: i32, direction: i32): bool {
  if (direction === 2) x--;
  if (direction === 3) y--;
  return (load<u8>(walked + <usize>(y * (width + 1) + x)) & (<u8>(1 + (direction & 1)))) !== 0;
}

function push(x: i32, y: i32): void {
  if (count === xs.length) {
    const longerX = new Int32Array(count * 2);
    const longerY = new Int32Array(count * 2);
    longerX.set(xs);
    longerY.set(ys);
    xs = longerX;
    ys = longerY;
  }
  xs[count] = x;
  ys[count] = y;
  count++;
}

/**
 * Walks the piece that leaves the grid point in this direction. Returns false if there is none, or if it was walked
 * before.
 */
export function walk(x: i32, y: i32, direction: i32): bool {
  if (!hasEdge(x, y, direction) || isWalked(x, y, direction)) return false;
  leftLabel = left(x, y, direction);
  rightLabel = left(x, y, (direction + 1) & 3);
  const fromJunction = isJunction(x, y);
  count = 0;
  closed = false;
  push(x, y);
  while (true) {
    const cornerX = direction === 2 ? x - 1 : x;
    const cornerY = direction === 3 ? y - 1 : y;
    const at = walked + <usize>(cornerY * (width + 1) + cornerX);
    store<u8>(at, load<u8>(at) | (<u8>(1 + (direction & 1))));
    if (direction === 0) x++;
    else if (direction === 1) y++;
    else if (direction === 2) x--;
    else y--;
    push(x, y);
    if (isJunction(x, y)) return true;
    direction = onward(x, y, (direction + 2) & 3);
    if (!fromJunction && isWalked(x, y, direction)) {
      closed = true;
      return true;
    }
  }
}
