import type { Sheet, SheetName } from '../../../src/office/core/sprites.js';
import { Canvas } from '../paint/canvas.js';
import { HEIGHT, paintStanding, paintWaving, type Step } from './figure.js';
import type { Person } from './person.js';
import { paintFromBehind, paintSheetOfWork, paintSide, type Beat } from './turned.js';

/** The width in which a figure is painted, in pixels. An arm that is stretched out to the side fits in. */
const WIDE = 120;

const STEPS: Step[] = ['none', 'left', 'none', 'right'];

/**
 * Paints the frames of one animation side by side, for walking or for handing over a result. All figures stand on the
 * bottom edge.
 */
export function paintSheet(p: Person, name: SheetName, { frames, fw, fh, figure_h }: Sheet): Canvas {
  const sheet = Canvas.of(frames * fw, fh);
  for (let i = 0; i < frames; i++) {
    const frame = Canvas.of(WIDE, HEIGHT);
    const c = frame.at(WIDE / 2, HEIGHT);
    if (name === 'walk_down') paintStanding(c, p, STEPS[i]);
    else if (name === 'walk_up') paintFromBehind(c, p, i as Beat);
    else if (name === 'walk_right') paintSide(c, p, i as Beat);
    else if (i === 0) paintFromBehind(c, p, 0, true);
    else {
      paintSheetOfWork(c);
      paintWaving(c, p);
    }
    const figure = within(resized(frame, figure_h), fw);
    sheet.draw(figure, i * fw, fh - figure.h);
  }
  return sheet;
}

/** Returns the middle `w` columns. If that would cut off a hat or hand, the part is moved to the side. */
function within(c: Canvas, w: number): Canvas {
  const painted = [...c.data.keys()].filter((i) => c.data[i]).map((i) => i % c.w);
  const left = painted.reduce((a, b) => Math.min(a, b));
  const right = painted.reduce((a, b) => Math.max(a, b));
  const middle = Math.round((c.w - w) / 2);
  return c.crop(Math.max(right + 1 - w, Math.min(left, middle)), 0, w, c.h);
}

function resized(c: Canvas, h: number): Canvas {
  if (h === c.h) return c;
  const out = Canvas.of(Math.round((c.w * h) / c.h), h);
  for (let y = 0; y < out.h; y++)
    for (let x = 0; x < out.w; x++)
      out.set(x, y, c.get(Math.floor(((x + 0.5) * c.w) / out.w), Math.floor(((y + 0.5) * c.h) / out.h)));
  return out;
}
