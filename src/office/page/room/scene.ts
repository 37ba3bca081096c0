import { ARTIST } from '../../core/desks.js';
import type { Box } from '../../core/people.js';
import { MAP_H, MAP_W } from '../../core/routes.js';
import { bubbleOf, bubbleSpot, drawBubble } from './bubbles.js';
import { bobOf, drawMascot, drawSeated, frontOf, hopOf } from './figures.js';
import { IMG, pictureKey } from './pictures.js';
import { A, FIGURES, HIRE_ON, IDS } from './records.js';

type Pen = CanvasRenderingContext2D;

/** One thing in the room. It is repainted only when its `look` or `box` changes. */
interface Piece {
  key: string;
  look: string;
  box: Box;
  paint(g: Pen): void;
}

/** Extra map pixels drawn around a repainted area, because scaling blends the neighboring pixels into its edge. */
const MARGIN = 2;
const WHOLE: Box = [0, 0, MAP_W, MAP_H];

/** Everything in the room except walkers, from back to front. */
function piecesAt(clock: number): Piece[] {
  const agents = IDS.map((id) => A[id]);
  const hop = hopOf(clock);
  const pieces: Piece[] = [
    {
      key: 'room',
      look: String(HIRE_ON[ARTIST]),
      box: WHOLE,
      paint(g) {
        if (IMG.plate) g.drawImage(IMG.plate, 0, 0);
        if (HIRE_ON[ARTIST] && IMG.hire_o4) g.drawImage(IMG.hire_o4, 741, 46);
      },
    },
    { key: 'mascot', look: String(hop), box: seatBox('mascot'), paint: (g) => drawMascot(g, hop) },
  ];

  for (const { id, path } of agents) {
    if (path) continue;
    const bob = bobOf(id, clock);
    pieces.push({
      key: id,
      look: `${pictureKey(id)} ${bob}`,
      box: seatBox(id),
      paint: (g) => drawSeated(g, id, bob),
    });
  }

  for (const agent of agents) {
    const bubble = agent.path ? undefined : bubbleOf(agent, clock);
    if (!bubble) continue;
    const [x, y] = bubbleSpot(agent);
    pieces.push({
      key: `${agent.id} says`,
      look: bubble.join(),
      box: [x - 40, y - 24, x + 40, y + 8],
      paint: (g) => drawBubble(g, [x, y], bubble),
    });
  }
  return pieces;
}

function seatBox(id: string): Box {
  const { x, y, w, h } = FIGURES[id];
  const box: Box = [x - 6, y - 6, x + w + 6, y + h + 6];
  const front = frontOf(id);
  return front ? around(box, front) : box;
}

const around = (a: Box, b: Box): Box => [
  Math.min(a[0], b[0]),
  Math.min(a[1], b[1]),
  Math.max(a[2], b[2]),
  Math.max(a[3], b[3]),
];

const overlap = (a: Box, b: Box) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3];

/**
 * Draws the room and its seated people, and repaints only what changed. Most frames move a few heads. Painting
 * the whole map each time would be five times the work for a computer without a graphics card.
 */
export class Scene {
  private shown = new Map<string, Piece>();
  /** Screen pixels per map pixel. */
  private scale = 1;
  /** Each repainted area is first drawn here in map pixels and then scaled as one picture, so that no seams show. */
  private draft = document.createElement('canvas').getContext('2d', { alpha: false })!;

  constructor(private g: Pen) {}

  /**
   * Gives the canvas exactly as many pixels as it covers on the screen. Otherwise the browser would rescale the
   * whole map at every step of a walker above it.
   */
  fit(width: number): void {
    const { canvas } = this.g;
    if (canvas.width === width) return;
    canvas.width = width;
    canvas.height = Math.round((width * MAP_H) / MAP_W);
    this.scale = width / MAP_W;
    this.forget();
  }

  /** Makes the next paint() draw everything. Needed after the canvas may have lost its content. */
  forget(): void {
    this.shown.clear();
  }

  paint(clock: number): void {
    const pieces = piecesAt(clock);
    const now = new Map(pieces.map((piece) => [piece.key, piece]));
    const stale: Box[] = [];
    for (const key of new Set([...this.shown.keys(), ...now.keys()])) {
      const [a, b] = [this.shown.get(key), now.get(key)];
      if (a && b && a.look === b.look && a.box.join() === b.box.join()) continue;
      if (a) stale.push(a.box);
      if (b) stale.push(b.box);
    }
    this.shown = now;
    for (const box of stale.includes(WHOLE) ? [WHOLE] : stale) this.repaint(box, pieces);
  }

  private repaint(box: Box, pieces: Piece[]): void {
    const { g, draft, scale } = this;
    // Rounded to whole screen pixels. Otherwise the area's edges would keep traces of the old picture.
    const [x0, y0] = [Math.floor(box[0] * scale), Math.floor(box[1] * scale)];
    const [x1, y1] = [Math.ceil(box[2] * scale), Math.ceil(box[3] * scale)];
    const left = Math.floor(x0 / scale) - MARGIN;
    const top = Math.floor(y0 / scale) - MARGIN;
    const right = Math.ceil(x1 / scale) + MARGIN;
    const bottom = Math.ceil(y1 / scale) + MARGIN;
    const { canvas } = draft;
    [canvas.width, canvas.height] = [right - left, bottom - top];
    draft.translate(-left, -top);
    for (const piece of pieces) if (overlap(piece.box, [left, top, right, bottom])) piece.paint(draft);
    g.save();
    g.beginPath();
    g.rect(x0, y0, x1 - x0, y1 - y0);
    g.clip();
    g.drawImage(canvas, left * scale, top * scale, canvas.width * scale, canvas.height * scale);
    g.restore();
  }
}
