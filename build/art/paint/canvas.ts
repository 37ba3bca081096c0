import { lighter } from './palette.js';

export type Paint = number | ((x: number, y: number) => number);

/** A picture made of palette colors. `at` returns a view of the same picture with a different origin. */
export class Canvas {
  private constructor(
    readonly w: number,
    readonly h: number,
    readonly data: Uint8Array,
    private readonly ox: number,
    private readonly oy: number,
  ) {}

  static of(w: number, h: number): Canvas {
    return new Canvas(w, h, new Uint8Array(w * h), 0, 0);
  }

  at(x: number, y: number): Canvas {
    return new Canvas(this.w, this.h, this.data, this.ox + Math.round(x), this.oy + Math.round(y));
  }

  get(x: number, y: number): number {
    const i = this.index(x, y);
    return i < 0 ? 0 : this.data[i]!;
  }

  set(x: number, y: number, color: number): void {
    const i = this.index(x, y);
    if (i >= 0) this.data[i] = color;
  }

  private index(x: number, y: number): number {
    const px = Math.round(x) + this.ox;
    const py = Math.round(y) + this.oy;
    return px < 0 || py < 0 || px >= this.w || py >= this.h ? -1 : py * this.w + px;
  }

  /** Sets pixels in one row, from x to the right. 0 leaves a pixel as it is. */
  row(x: number, y: number, ...colors: number[]): void {
    colors.forEach((c, i) => c && this.set(x + i, y, c));
  }

  rect(x: number, y: number, w: number, h: number, paint: Paint): void {
    for (let j = 0; j < h; j++)
      for (let i = 0; i < w; i++)
        this.set(x + i, y + j, typeof paint === 'number' ? paint : paint(x + i, y + j));
  }

  /** Paints a rectangle with its corners cut off by `cut` pixels. */
  soft(x: number, y: number, w: number, h: number, paint: Paint, cut = 1): void {
    for (let j = 0; j < h; j++) {
      const edge = Math.max(0, cut - Math.min(j, h - 1 - j));
      this.rect(x + edge, y + j, w - 2 * edge, 1, paint);
    }
  }

  frame(x: number, y: number, w: number, h: number, color: number): void {
    this.rect(x, y, w, 1, color);
    this.rect(x, y + h - 1, w, 1, color);
    this.rect(x, y, 1, h, color);
    this.rect(x + w - 1, y, 1, h, color);
  }

  /** Paints all pixels whose centers are inside the ellipse. */
  ellipse(cx: number, cy: number, rx: number, ry: number, paint: Paint): void {
    for (let y = Math.floor(cy - ry); y <= cy + ry; y++)
      for (let x = Math.floor(cx - rx); x <= cx + rx; x++)
        if (((x - cx) / rx) ** 2 + ((y - cy) / ry) ** 2 < 1)
          this.set(x, y, typeof paint === 'number' ? paint : paint(x, y));
  }

  poly(points: readonly (readonly [number, number])[], paint: Paint): void {
    const ys = points.map((p) => p[1]);
    for (let y = Math.floor(Math.min(...ys)); y <= Math.max(...ys); y++) {
      const cuts: number[] = [];
      points.forEach(([x0, y0], i) => {
        const [x1, y1] = points[(i + 1) % points.length]!;
        if (y0 <= y !== y1 <= y) cuts.push(x0 + ((y - y0) / (y1 - y0)) * (x1 - x0));
      });
      cuts.sort((a, b) => a - b);
      for (let i = 0; i + 1 < cuts.length; i += 2)
        for (let x = Math.ceil(cuts[i]! - 0.5); x < cuts[i + 1]! + 0.5; x++)
          this.set(x, y, typeof paint === 'number' ? paint : paint(x, y));
    }
  }

  line(x0: number, y0: number, x1: number, y1: number, color: number): void {
    const n = Math.max(1, Math.abs(x1 - x0), Math.abs(y1 - y0));
    for (let i = 0; i <= n; i++) this.set(x0 + ((x1 - x0) * i) / n, y0 + ((y1 - y0) * i) / n, color);
  }

  /** Paints pixels from text. `key` has the color of each letter; other characters leave a pixel as it is. */
  art(x: number, y: number, rows: readonly string[], key: Record<string, number>): void {
    rows.forEach((r, j) => [...r].forEach((ch, i) => key[ch] && this.set(x + i, y + j, key[ch])));
  }

  draw(from: Canvas, x: number, y: number, mirrored = false): void {
    for (let j = 0; j < from.h; j++)
      for (let i = 0; i < from.w; i++) {
        const c = from.data[j * from.w + (mirrored ? from.w - 1 - i : i)]!;
        if (c) this.set(x + i, y + j, c);
      }
  }

  crop(x: number, y: number, w: number, h: number): Canvas {
    const out = Canvas.of(w, h);
    for (let j = 0; j < h; j++) for (let i = 0; i < w; i++) out.set(i, j, this.get(x + i, y + j));
    return out;
  }

  /** Makes a painted pixel lighter or darker within its material's tones. All light and shadow is painted this way. */
  tint(x: number, y: number, tones: number): void {
    const i = this.index(x, y);
    if (i >= 0) this.data[i] = lighter(this.data[i]!, tones);
  }

  /** Outlines everything painted so far, using the darkest tone of the neighboring material. */
  outline(): void {
    const before = this.data.slice();
    const at = (x: number, y: number): number =>
      x < 0 || y < 0 || x >= this.w || y >= this.h ? 0 : before[y * this.w + x]!;
    for (let y = 0; y < this.h; y++)
      for (let x = 0; x < this.w; x++) {
        if (at(x, y)) continue;
        const near = at(x, y - 1) || at(x, y + 1) || at(x - 1, y) || at(x + 1, y);
        if (near) this.data[y * this.w + x] = near & ~7;
      }
  }
}
