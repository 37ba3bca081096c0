/**
 * The main tracer of Image to SVG. The build compiles this folder to WebAssembly, and `core/tracers.ts` calls the
 * `plm_` functions below.
 *
 * Words used in this folder:
 * - label: a pixel's color as a number.
 * - grid point: a corner of a pixel. A step leads from one grid point to the next.
 * - junction: a grid point where three or four labels meet.
 * - piece: the border between two labels, from one junction to the next or as a closed loop.
 * - half: a piece in one of its two directions. It belongs to the shape on its left.
 * - place: a position on a piece, counted in half steps.
 * - stretch: the part of a piece between two corners.
 * - node: a point of a stretch where one curve may end and the next begin.
 */
import * as borders from './borders';
import * as outline from './outline';

// The memory of the last picture is kept for the next one, because allocating new memory takes longer than tracing.
let spare: usize = 0;
let spareBytes: i32 = 0;

export function plm_alloc(bytes: i32): usize {
  if (bytes > spareBytes) return heap.alloc(bytes);
  const address = spare;
  spareBytes = 0;
  return address;
}

export function plm_free(address: usize, bytes: i32): void {
  if (bytes <= spareBytes) return;
  spare = address;
  spareBytes = bytes;
}

let answer: Float64Array = new Float64Array(0);

export function plm_out_ptr(): usize {
  return answer.dataStart;
}
export function plm_out_len(): i32 {
  return answer.length;
}
export function plm_out_clear(): void {
  answer = new Float64Array(0);
}

const TOO_MANY_COLOURS: i32 = 1;

/** The picture's distinct colors. A pixel's label is the index of its color in this list. */
const colors = new StaticArray<u32>(borders.OUTSIDE);
let colorCount: i32 = 0;

function labelOf(color: u32): i32 {
  let label: i32 = 0;
  while (label < colorCount && colors[label] !== color) label++;
  if (label === colorCount && label < borders.OUTSIDE) colors[colorCount++] = color;
  return label;
}

/**
 * The labels and the marks of walked edges are written over the picture, to save memory. If a side of the picture has
 * fewer pixels than this, they don't fit there.
 */
const SMALL: i32 = 5;

let row: Uint8Array = new Uint8Array(0);

/**
 * Replaces the picture with its labels, in a frame of OUTSIDE. Returns their address, or 0 if the picture has too
 * many colors.
 */
function readLabels(pixels: usize, width: i32, height: i32): usize {
  const stride = <usize>(width + 2);
  const small = width < SMALL || height < SMALL;
  const framed = small ? heap.alloc(2 * stride * <usize>(height + 2)) : pixels;
  if (row.length < width) row = new Uint8Array(width);
  colorCount = 0;
  for (let y: i32 = 0; y < height; y++) {
    const line = pixels + 4 * <usize>(y * width);
    let x: i32 = 0;
    while (x < width) {
      const color = load<u32>(line + 4 * <usize>x);
      const label = labelOf(color);
      if (label === borders.OUTSIDE) return 0;
      const first = x;
      const two = ((<u64>color) << 32) | (<u64>color);
      while (x + 2 <= width && load<u64>(line + 4 * <usize>x) === two) x += 2;
      while (x < width && load<u32>(line + 4 * <usize>x) === color) x++;
      memory.fill(row.dataStart + <usize>first, <u8>label, <usize>(x - first));
    }
    // The labels may overwrite the picture. Write a whole row at a time, after all its pixels have been read.
    const to = framed + stride * <usize>(y + 1);
    store<u8>(to, <u8>borders.OUTSIDE);
    memory.copy(to + 1, row.dataStart, <usize>width);
    store<u8>(to + stride - 1, <u8>borders.OUTSIDE);
  }
  memory.fill(framed, <u8>borders.OUTSIDE, stride);
  memory.fill(framed + stride * <usize>(height + 1), <u8>borders.OUTSIDE, stride);
  return framed;
}

/**
 * Returns how many of the next grid points can be skipped, because all pixels around them have the same label. Most
 * do, so eight pixels are compared at once.
 */
function plainAhead(above: usize, width: i32, left: i32): i32 {
  const below = above + <usize>(width + 2);
  const pair = ((<u64>load<u8>(above)) << 8) | (<u64>load<u8>(above));
  const four = (pair << 16) | pair;
  const same = (four << 32) | four;
  let ahead: i32 = 0;
  while (
    ahead + 8 <= left &&
    load<u64>(above + <usize>ahead) === same &&
    load<u64>(below + <usize>ahead) === same
  )
    ahead += 7;
  return ahead;
}

/**
 * A piece of border whose curves are fitted, with the labels on both sides. Piece i has two halves: half 2i runs
 * forward, half 2i + 1 backward.
 */
class Piece {
  constructor(
    public left: i32,
    public right: i32,
    /** The grid points where the piece starts and ends, numbered row by row. */
    public from: i32,
    public to: i32,
    public x: f64,
    public y: f64,
    public first: i32,
    public end: i32,
  ) {}
}

let pieces: Array<Piece> = [];

function addPiece(speck: f64, stride: i32): void {
  const last = borders.count - 1;
  if (borders.closed && speck > 0) {
    let area: f64 = 0;
    for (let i: i32 = 0; i < last; i++)
      area += <f64>borders.xs[i] * borders.ys[i + 1] - <f64>borders.xs[i + 1] * borders.ys[i];
    if (Math.abs(area) / 2 < speck) return;
  }
  const first = outline.curveCount;
  outline.add(borders.xs, borders.ys, borders.count, borders.closed);
  pieces.push(
    new Piece(
      borders.leftLabel,
      borders.rightLabel,
      borders.ys[0] * stride + borders.xs[0],
      borders.closed ? borders.ys[0] * stride + borders.xs[0] : borders.ys[last] * stride + borders.xs[last],
      outline.startX,
      outline.startY,
      first,
      outline.curveCount,
    ),
  );
}

const leftOf = (half: i32): i32 => ((half & 1) === 0 ? pieces[half >> 1].left : pieces[half >> 1].right);
const startOf = (half: i32): i32 => ((half & 1) === 0 ? pieces[half >> 1].from : pieces[half >> 1].to);
const endOf = (half: i32): i32 => startOf(half ^ 1);

/**
 * Traces a picture of plain colors. Returns 0, or an error code.
 *
 * The outline gets a corner where it turns by at least `corner` degrees, if the turn (in radians) times the shorter
 * adjacent edge (in pixels) reaches `length`. A smaller product is enough from `splice` degrees on, and very long
 * edges meet in a corner at any angle. Loops with an area under `speck` pixels are left out. The parameters that start
 * with _ have no effect.
 */
export function plm_trace(
  pixels: usize,
  width: i32,
  height: i32,
  _curves: i32,
  _form: i32,
  speck: f64,
  _precision: i32,
  _layers: i32,
  corner: f64,
  length: f64,
  _rounds: i32,
  splice: f64,
): i32 {
  const labels = readLabels(pixels, width, height);
  if (labels === 0) return TOO_MANY_COLOURS;
  borders.open(labels, width, height);
  outline.setUp(corner, length, splice);
  pieces = [];
  const stride = width + 1;
  // First walk the pieces that start at junctions, then the loops that touch no junction.
  for (let loops: i32 = 0; loops < 2; loops++)
    for (let y: i32 = 0; y <= height; y++)
      for (let x: i32 = 0; x <= width; x++) {
        const at = labels + <usize>(y * (width + 2) + x);
        const ahead = plainAhead(at, width, width + 2 - x);
        if (ahead > 0) {
          x += ahead - 1;
          continue;
        }
        const below = load<u16>(at + <usize>(width + 2));
        if (load<u16>(at) === below && (below & 255) === below >> 8) continue;
        if (loops === 0 && !borders.isJunction(x, y)) continue;
        for (let d: i32 = 0; d < 4; d++) if (borders.walk(x, y, d)) addPiece(speck, stride);
      }
  write();
  return 0;
}

// Hash table of the halves that start at each grid point, by the point's number. `chain` links the halves in the same
// slot.
let slots: Int32Array = new Int32Array(0);
let chain: Int32Array = new Int32Array(0);

const slotOf = (point: i32): i32 => (point * 0x9e3779b1) & (slots.length - 1);

function noteStarts(halves: i32): void {
  let size: i32 = 16;
  while (size < halves) size *= 2;
  slots = new Int32Array(size).fill(-1);
  chain = new Int32Array(halves);
  for (let half: i32 = 0; half < halves; half++) {
    const slot = slotOf(startOf(half));
    chain[half] = slots[slot];
    slots[slot] = half;
  }
}

/** Joins the pieces around each label into closed loops and writes them to `answer`. */
function write(): void {
  const halves = pieces.length * 2;
  noteStarts(halves);
  const used = new Uint8Array(halves);
  /**
   * `joined` lists the halves of all loops, with -1 after each loop. `loopsOf` lists, for each label, where its loops
   * start in `joined`.
   */
  const joined: i32[] = [];
  const loopsOf: i32[][] = [];
  for (let label: i32 = 0; label < colorCount; label++) loopsOf.push([]);
  let size: i32 = 1;
  for (let half: i32 = 0; half < halves; half++) {
    const label = leftOf(half);
    if (used[half] !== 0 || label === borders.OUTSIDE) continue;
    loopsOf[label].push(joined.length);
    let at = half;
    let curves: i32 = 0;
    do {
      used[at] = 1;
      joined.push(at);
      curves += pieces[at >> 1].end - pieces[at >> 1].first;
      if (startOf(at) === endOf(at)) break;
      const point = endOf(at);
      at = slots[slotOf(point)];
      while (at >= 0 && (used[at] !== 0 || leftOf(at) !== label || startOf(at) !== point)) at = chain[at];
    } while (at >= 0);
    joined.push(-1);
    size += 2 + 2 * (1 + 3 * curves);
  }

  let shapes: i32 = 0;
  for (let label: i32 = 0; label < colorCount; label++) if (loopsOf[label].length > 0) shapes++;
  answer = new Float64Array(size + 4 * shapes);
  end = 0;
  put(shapes);
  for (let label: i32 = 0; label < colorCount; label++) {
    const loops = loopsOf[label];
    if (loops.length === 0) continue;
    const color = colors[label];
    put(color & 255);
    put((color >> 8) & 255);
    put((color >> 16) & 255);
    put(loops.length);
    for (let i: i32 = 0; i < loops.length; i++) writeLoop(joined, loops[i]);
  }
  // Loops of straight lines need less room than was reserved.
  answer = answer.subarray(0, end);
}

let end: i32 = 0;

function put(value: f64): void {
  answer[end++] = value;
}

/** Returns the index of the i-th curve of a half (a piece in one of its two directions), counted in that direction. */
function curveAt(half: i32, i: i32): i32 {
  const piece = pieces[half >> 1];
  return (half & 1) === 0 ? piece.first + i : piece.end - 1 - i;
}

function writeLoop(joined: i32[], from: i32): void {
  let lines = true;
  let curves: i32 = 0;
  for (let j = from; joined[j] >= 0; j++) {
    const piece = pieces[joined[j] >> 1];
    curves += piece.end - piece.first;
    for (let c = piece.first; c < piece.end; c++) if (outline.straight[c] === 0) lines = false;
  }
  put(lines ? 0 : 1);
  put(lines ? curves : 1 + 3 * curves);
  const first = joined[from];
  if ((first & 1) === 0) {
    put(pieces[first >> 1].x);
    put(pieces[first >> 1].y);
  } else putPoint(pieces[first >> 1].end - 1, 4);
  for (let j = from; joined[j] >= 0; j++) {
    const half = joined[j];
    const piece = pieces[half >> 1];
    for (let i: i32 = 0; i < piece.end - piece.first; i++) {
      const c = curveAt(half, i);
      if ((half & 1) === 0) {
        if (!lines) {
          putPoint(c, 0);
          putPoint(c, 2);
        }
        putPoint(c, 4);
        continue;
      }
      if (!lines) {
        putPoint(c, 2);
        putPoint(c, 0);
      }
      if (c > piece.first) putPoint(c - 1, 4);
      else {
        put(piece.x);
        put(piece.y);
      }
    }
  }
  // A polygon is closed without repeating its first point.
  if (lines) end -= 2;
}

function putPoint(curve: i32, part: i32): void {
  put(outline.curves[curve * 6 + part]);
  put(outline.curves[curve * 6 + part + 1]);
}
