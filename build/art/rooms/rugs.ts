import { chance } from '../paint/chance.js';
import type { Canvas } from '../paint/canvas.js';
import { PAL, lighter, type Material } from '../paint/palette.js';

export interface Rug {
  x: number;
  y: number;
  w: number;
  h: number;
  color: Material;
  trim: Material;
  kind: 'plain' | 'stripes' | 'diamonds' | 'round' | 'runner';
}

/** Rugs lie flat: they belong to the floor and carry the shadows of what stands on them. */
export function paintRug(c: Canvas, r: Rug): void {
  const base = PAL[r.color] + 5;
  const trim = PAL[r.trim] + 5;
  if (r.kind === 'round') {
    const [cx, cy, rx, ry] = [r.x + r.w / 2 - 0.5, r.y + r.h / 2 - 0.5, r.w / 2, r.h / 2];
    c.ellipse(cx, cy + 1, rx, ry, lighter(base, -2));
    c.ellipse(cx, cy, rx, ry, trim);
    c.ellipse(cx, cy, rx - 4, ry - 3, base);
    c.ellipse(cx, cy, rx * 0.66, ry * 0.66, trim);
    c.ellipse(cx, cy, rx * 0.66 - 2, ry * 0.66 - 1.5, lighter(base, 1));
    weave(c, r);
    return;
  }
  for (let y = r.y + 1; y < r.y + r.h - 1; y += 2) {
    if (r.kind === 'runner') break;
    c.row(r.x - 2, y, PAL.paper + 6, PAL.paper + 5);
    c.row(r.x + r.w, y, PAL.paper + 5, PAL.paper + 6);
  }
  c.rect(r.x, r.y, r.w, r.h, lighter(base, -1));
  c.frame(r.x + 2, r.y + 2, r.w - 4, r.h - 4, trim);
  c.frame(r.x + 3, r.y + 3, r.w - 6, r.h - 6, trim);
  c.rect(r.x + 5, r.y + 5, r.w - 10, r.h - 10, base);
  if (r.kind === 'stripes')
    for (let x = r.x + 10; x < r.x + r.w - 10; x += 14) {
      c.rect(x, r.y + 5, 5, r.h - 10, trim);
      c.rect(x + 6, r.y + 5, 1, r.h - 10, lighter(base, 1));
    }
  if (r.kind === 'diamonds')
    for (let x = r.x + 14; x < r.x + r.w - 8; x += 18)
      for (let y = r.y + 13; y < r.y + r.h - 7; y += 14) {
        for (let i = -4; i <= 4; i++)
          c.rect(x + i, y - (4 - Math.abs(i)), 1, 2 * (4 - Math.abs(i)) + 1, trim);
        c.rect(x - 1, y - 1, 3, 3, lighter(base, -1));
      }
  weave(c, r);
}

function weave(c: Canvas, r: Rug): void {
  for (let y = r.y + 1; y < r.y + r.h - 1; y++)
    for (let x = r.x; x < r.x + r.w; x++)
      if ((x + y) % 2 === 0 && chance(x >> 2, y >> 1, 31) < 0.22) {
        const color = c.get(x, y);
        const own = color >= 8 && ((color & ~7) === PAL[r.color] || (color & ~7) === PAL[r.trim]);
        if (own) c.set(x, y, lighter(color, -1));
      }
}

const rug = (
  kind: Rug['kind'],
  color: Material,
  trim: Material,
  x: number,
  y: number,
  w: number,
  h: number,
): Rug => ({ kind, color, trim, x, y, w, h });

export const RUGS: Rug[] = [
  rug('diamonds', 'teal', 'paper', 106, 146, 122, 62),
  rug('plain', 'navy', 'gold', 334, 148, 122, 62),
  rug('stripes', 'gold', 'paper', 554, 146, 116, 62),
  rug('round', 'violet', 'paper', 766, 146, 130, 62),
  rug('diamonds', 'pink', 'paper', 982, 148, 120, 62),
  rug('round', 'pink', 'gold', 96, 612, 136, 74),
  rug('stripes', 'sky', 'paper', 330, 616, 126, 68),
  rug('diamonds', 'red', 'gold', 550, 612, 130, 72),
  rug('plain', 'teal', 'gold', 780, 614, 106, 66),
  rug('stripes', 'orange', 'paper', 980, 618, 130, 66),
  // Lobby
  rug('plain', 'teal', 'gold', 226, 336, 246, 104),
  rug('plain', 'navy', 'gold', 540, 336, 160, 76),
  rug('plain', 'red', 'gold', 50, 446, 60, 66),
  rug('round', 'mint', 'paper', 776, 336, 238, 112),
  // Master Office
  rug('diamonds', 'red', 'gold', 1250, 224, 160, 84),
  rug('plain', 'sky', 'gold', 1246, 352, 238, 74),
  rug('diamonds', 'teal', 'gold', 1264, 440, 186, 100),
  // Lunch room
  rug('round', 'orange', 'paper', 972, 846, 150, 62),
];
