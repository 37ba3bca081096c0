/**
 * Draws the preview of a personalized piece. The buyer page on the web site includes this same file, so that buyers
 * and sellers see the same picture. Don't import anything here: only a canvas is available there.
 */
export interface FontSpec {
  family: string;
  weight: number;
  fallback?: string;
}

export interface PreviewSpec {
  /** One of the ten preview shapes; anything else is a plain panel. */
  shape?: string;
  texts?: readonly unknown[];
  font?: FontSpec;
  /** "#rrggbb". Without `base`, a bubble or topper consists only of its letters. */
  colors?: { base?: string; text?: string; accent?: string };
  /** Whether each of the texts is only a sample, which is drawn faintly. */
  placeholder?: readonly boolean[];
  border?: boolean;
}

type Path = (ctx: CanvasRenderingContext2D) => void;
type Line = readonly [x0: number, y0: number, x1: number, y1: number];

const PLAIN: FontSpec = { family: 'sans-serif', weight: 700 };

function rgb(color: string): [number, number, number] {
  const n = parseInt(color.slice(1), 16);
  return [n >> 16, (n >> 8) & 255, n & 255];
}

/** Mixes a color with white (k from 0 to 1) or with black (k from 0 to -1). */
export function shade(color: string, k: number): string {
  const to = k > 0 ? 255 : 0;
  const mixed = rgb(color).map((c) => Math.round(c + (to - c) * Math.abs(k)));
  return `#${mixed.map((c) => c.toString(16).padStart(2, '0')).join('')}`;
}

/** The WCAG contrast of two "#rrggbb" colors, from 1 to 21. */
export function contrast(a: string, b: string): number {
  const light = (color: string) => {
    const [r, g, bl] = rgb(color).map((c) =>
      c / 255 <= 0.03928 ? c / 255 / 12.92 : ((c / 255 + 0.055) / 1.055) ** 2.4,
    );
    return 0.2126 * r + 0.7152 * g + 0.0722 * bl;
  };
  const [low, high] = [light(a), light(b)].toSorted((x, y) => x - y);
  return (high + 0.05) / (low + 0.05);
}

/** `lowContrast`: the text is hard to read on this piece. */
export function draw(canvas: HTMLCanvasElement, spec: PreviewSpec = {}): { lowContrast: boolean } {
  const target = canvas.getContext('2d')!;
  const { width: W, height: H } = canvas;
  target.clearRect(0, 0, W, H);
  const layer = canvas.ownerDocument.createElement('canvas');
  layer.width = W;
  layer.height = H;
  const pen = new Pen(layer.getContext('2d')!, W, H, spec);
  (SHAPES[String(spec.shape)] ?? panel)(pen);

  const { u } = pen;
  target.save();
  target.shadowColor = 'rgba(15, 23, 42, 0.28)';
  target.shadowBlur = 5 * u;
  target.shadowOffsetY = 2.2 * u;
  target.drawImage(layer, 0, 0);
  target.restore();
  return { lowContrast: pen.texts[0] !== '' && contrast(pen.text, pen.base) < 1.6 };
}

/** Holds the sizes and colors of one drawing, and draws the parts that several shapes have in common. */
class Pen {
  readonly u: number;
  readonly depth: number;
  readonly cx: number;
  readonly cy: number;
  readonly base: string;
  readonly text: string;
  readonly accent: string;
  /** The piece consists only of its letters. */
  readonly lettersOnly: boolean;
  readonly border: boolean;
  readonly texts: [string, string];
  private readonly font: FontSpec;
  private readonly samples: readonly boolean[];

  constructor(
    readonly ctx: CanvasRenderingContext2D,
    readonly W: number,
    readonly H: number,
    { texts = [], font = PLAIN, colors = {}, placeholder = [], border = false }: PreviewSpec,
  ) {
    const usable = (color?: string) => (/^#[0-9a-f]{6}$/i.test(color ?? '') ? color : undefined);
    this.u = Math.min(W, H) / 100;
    this.depth = Math.max(2, 1.6 * this.u);
    this.cx = W / 2;
    this.cy = H / 2;
    this.lettersOnly = !usable(colors.base) && usable(colors.text) !== undefined;
    this.base = usable(colors.base) ?? '#e9e4da';
    this.text = usable(colors.text) ?? (contrast('#1f2937', this.base) > 3 ? '#1f2937' : '#ffffff');
    this.accent = usable(colors.accent) ?? this.text;
    this.texts = [0, 1].map((i) => String(texts[i] ?? '').slice(0, 80)) as [string, string];
    this.font = font;
    this.samples = placeholder;
    this.border = border;
    ctx.lineJoin = 'round';
    ctx.lineCap = 'round';
    ctx.textBaseline = 'alphabetic';
  }

  setFont(size: number): void {
    const { family, weight, fallback } = this.font;
    this.ctx.font = `${weight} ${size}px "${family}"${fallback ? `, ${fallback}` : ''}`;
  }

  /** The bounding box of a text's visible pixels, relative to the point where `fillText` draws it. */
  ink(text: string, size: number): { left: number; wide: number; top: number; high: number } {
    this.setFont(size);
    const m = this.ctx.measureText(text);
    return {
      left: -m.actualBoundingBoxLeft,
      wide: m.actualBoundingBoxLeft + m.actualBoundingBoxRight,
      top: -m.actualBoundingBoxAscent,
      high: m.actualBoundingBoxAscent + m.actualBoundingBoxDescent,
    };
  }

  /** The largest font size at which the text is no wider than `wide`. */
  fit(text: string, wide: number, most: number): number {
    return Math.max(1, Math.min(most, (100 * wide) / Math.max(1, this.ink(text, 100).wide)));
  }

  face([x0, y0, x1, y1]: Line, color = this.base): CanvasGradient {
    const gradient = this.ctx.createLinearGradient(x0, y0, x1, y1);
    gradient.addColorStop(0, shade(color, 0.18));
    gradient.addColorStop(1, shade(color, -0.08));
    return gradient;
  }

  fill(path: Path, style: string | CanvasGradient, down = 0): void {
    const { ctx } = this;
    ctx.save();
    ctx.translate(0, down);
    ctx.fillStyle = style;
    ctx.beginPath();
    path(ctx);
    ctx.fill();
    ctx.restore();
  }

  stroke(path: Path, style: string, width: number, down = 0): void {
    const { ctx } = this;
    ctx.save();
    ctx.translate(0, down);
    ctx.strokeStyle = style;
    ctx.lineWidth = width;
    ctx.beginPath();
    path(ctx);
    ctx.stroke();
    ctx.restore();
  }

  /** Draws a flat piece, with its thickness visible at the lower edge. */
  solid(path: Path, line: Line): void {
    this.fill(path, shade(this.base, -0.35), this.depth);
    this.fill(path, this.face(line));
    this.stroke(path, shade(this.base, 0.35), Math.max(1, 0.25 * this.u));
  }

  /** Draws a part without its outermost `edge` pixels. What was drawn before shows there, as a border. */
  inside(edge: number, part: () => void): void {
    const { ctx, W, H } = this;
    const copy = () => {
      const canvas = ctx.canvas.ownerDocument.createElement('canvas');
      [canvas.width, canvas.height] = [W, H];
      canvas.getContext('2d')!.drawImage(ctx.canvas, 0, 0);
      return canvas;
    };
    const below = copy();
    ctx.clearRect(0, 0, W, H);
    part();
    const whole = copy();
    ctx.save();
    // Erases each pixel that the part no longer covers when it's moved by `edge` in some direction.
    ctx.globalCompositeOperation = 'destination-in';
    for (let turn = 0; turn < 2 * Math.PI; turn += Math.PI / 8)
      ctx.drawImage(whole, edge * Math.cos(turn), edge * Math.sin(turn));
    ctx.globalCompositeOperation = 'destination-over';
    ctx.drawImage(below, 0, 0);
    ctx.restore();
  }

  cutHole(x: number, y: number, r: number): void {
    this.ctx.save();
    this.ctx.globalCompositeOperation = 'destination-out';
    this.fill(circle(x, y, r), '#000');
    this.ctx.restore();
  }

  /** Calls `mark` with the point where the text has to be drawn, so that its visible pixels are centered on x and y. */
  at(text: string, x: number, y: number, size: number, mark: (x: number, y: number) => void): void {
    const { left, wide, top, high } = this.ink(text, size);
    mark(x - left - wide / 2, y - top - high / 2);
  }

  words(which: 0 | 1, x: number, y: number, size: number, flat = false): void {
    const text = this.texts[which];
    if (!text.trim()) return;
    const { ctx } = this;
    ctx.save();
    ctx.globalAlpha = this.samples[which] ? 0.38 : 1;
    this.at(text, x, y, size, (left, line) => {
      ctx.fillStyle = shade(this.text, -0.4);
      if (!flat) ctx.fillText(text, left, line + Math.max(1, 0.55 * this.depth));
      ctx.fillStyle = this.text;
      ctx.fillText(text, left, line);
    });
    ctx.restore();
  }

  /** Draws one or two lines of text around the center (x, y), with sizes and positions from `layout`. */
  lines(x: number, y: number, wide: number, h: number, layout: Layout, flat = false): void {
    const [first, second] = this.texts;
    const put = (which: 0 | 1, [place, size]: readonly [number, number], room = wide) =>
      this.words(which, x, y + place * h, this.fit(this.texts[which], room, size * h), flat);
    if (second) {
      put(0, layout.two[0]);
      put(1, layout.two[1], wide * (layout.narrow ?? 1));
    } else if (first) put(0, layout.one);
  }
}

/**
 * For each line, its distance below the center and its largest font size, as fractions of the height. `narrow` is the
 * width of the second line as a fraction of the first.
 */
interface Layout {
  one: readonly [number, number];
  two: readonly [readonly [number, number], readonly [number, number]];
  narrow?: number;
}
const ON_TAG: Layout = {
  one: [0, 0.58],
  two: [
    [-0.17, 0.38],
    [0.22, 0.24],
  ],
};
const ON_SIGN: Layout = {
  one: [0, 0.5],
  two: [
    [-0.16, 0.34],
    [0.2, 0.22],
  ],
};
const ON_DISC: Layout = {
  one: [0, 0.7],
  two: [
    [-0.18, 0.5],
    [0.32, 0.3],
  ],
  narrow: 0.85,
};
const ON_MUG: Layout = {
  one: [0.02, 0.3],
  two: [
    [-0.06, 0.22],
    [0.16, 0.14],
  ],
};

const circle =
  (x: number, y: number, r: number): Path =>
  (ctx) =>
    ctx.arc(x, y, r, 0, 2 * Math.PI);
const rounded =
  (x: number, y: number, w: number, h: number, r: number): Path =>
  (ctx) =>
    ctx.roundRect(x, y, w, h, r);
const polygon =
  (...points: readonly (readonly [number, number])[]): Path =>
  (ctx) => {
    for (const [x, y] of points) ctx.lineTo(x, y);
    ctx.closePath();
  };

const SHAPES: Readonly<Record<string, (pen: Pen) => void>> = {
  bubble: (pen) => blob(pen, false),
  topper: (pen) => blob(pen, true),
  tag: (pen) => tag(pen, 0.28),
  charm: (pen) => tag(pen, 0.5),
  card: (pen) => plaque(pen, 0.62, 6),
  sign(pen) {
    const { x, y, w, h } = plaque(pen, 0.62, 3.5, { border: true });
    const { u } = pen;
    for (const at of [x + 6 * u, x + w - 6 * u]) pen.cutHole(at, y + h / 2, 1.6 * u);
  },
  plate: (pen) => plaque(pen, 0.46, 3.5, { foot: true }),
  ornament,
  coaster,
  mug,
};

function panel(pen: Pen): void {
  const { W, H, u, cx, cy } = pen;
  pen.solid(rounded(0.1 * W, 0.22 * H, 0.8 * W, 0.56 * H, 6 * u), [0, 0.22 * H, 0, 0.78 * H]);
  pen.words(0, cx, cy, pen.fit(pen.texts[0], 0.66 * W, 0.3 * H));
}

/**
 * Draws the text with an outline so thick that it connects the letters. A keychain also gets a ring, and a cake
 * topper two stakes.
 */
function blob(pen: Pen, stakes: boolean): void {
  const { ctx, W, H, u, cx, cy, depth } = pen;
  const text = pen.texts[0] || ' ';
  const lettersOnly = pen.lettersOnly && pen.texts[0] !== '';
  const edge = lettersOnly ? (pen.border ? 2.6 : 0.7) * u : (stakes ? 6 : 7.5) * u;
  const ring = stakes ? 0 : 9 * u;
  const size = pen.fit(text, W - 2 * edge - 2.2 * ring - 10 * u, (stakes ? 0.42 : 0.5) * H);
  const x = cx + 0.9 * ring;
  const y = stakes ? cy - 0.12 * H : cy;
  const ink = pen.ink(text, size);
  const wide = text.trim() ? ink.wide : 0;
  const eye = x - wide / 2 - 0.6 * edge - 0.6 * ring;

  const body = (style: string | CanvasGradient, down: number) => {
    ctx.save();
    ctx.translate(0, down);
    ctx.fillStyle = ctx.strokeStyle = style;
    ctx.lineWidth = 2 * edge;
    pen.at(text, x, y, size, (left, line) => {
      ctx.strokeText(text, left, line);
      ctx.fillText(text, left, line);
    });
    ctx.restore();
    if (!stakes) return pen.fill(circle(eye, y, ring), style, down);
    // Without the outline, a bar connects the letters.
    const feet = y + ink.high / 2;
    if (lettersOnly)
      pen.fill(rounded(x - 0.4 * wide, feet - 1.5 * u, 0.8 * wide, 3 * u, 1.5 * u), style, down);
    for (const stake of [x - 0.28 * wide, x + 0.28 * wide]) {
      const top = y + 0.3 * size;
      pen.fill(polygon([stake - 1.5 * u, top], [stake + 1.5 * u, top], [stake, top + 0.36 * H]), style, down);
      pen.fill((c) => c.rect(stake - 1.5 * u, y, 3 * u, 0.35 * size), style, down);
    }
  };
  const color = lettersOnly ? pen.accent : pen.base;
  body(shade(color, -0.35), depth);
  const face = pen.face([0, y - size, 0, y + size], color);
  if (pen.border && !lettersOnly) {
    body(pen.text, 0);
    pen.inside(1.6 * u, () => body(face, 0));
  } else body(face, 0);
  if (!stakes) pen.cutHole(eye, y, 0.45 * ring);
  pen.words(0, x, y, size);
}

function tag(pen: Pen, corner: number): void {
  const { W, H, u, cx, cy } = pen;
  const w = 0.82 * W;
  const h = Math.min(0.5 * H, 0.42 * w);
  const [x, y] = [cx - w / 2, cy - h / 2];
  pen.solid(rounded(x, y, w, h, corner * h), [0, y, 0, y + h]);
  const edge = 0.8 * u;
  if (pen.border)
    pen.stroke(
      rounded(x + edge, y + edge, w - 2 * edge, h - 2 * edge, corner * h - edge),
      pen.text,
      2 * edge,
    );
  pen.cutHole(x + 0.36 * h, cy, 5 * u);
  const room = w - 0.75 * h - 6 * u;
  pen.lines(x + 0.7 * h + room / 2, cy, room, h, ON_TAG);
}

interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

function plaque(
  pen: Pen,
  high: number,
  corner: number,
  { border = pen.border, foot = false }: { border?: boolean; foot?: boolean } = {},
): Box {
  const { W, H, u, cx, cy, depth } = pen;
  const one =
    pen.texts[0].trim() && !pen.texts[1] ? snug(pen, border ? 0.8 : 0.86, foot ? 0.32 : 0.62) : null;
  const w = one ? Math.min(0.86 * W, ((foot ? 0.66 : 0.84) * H) / one.high) : 0.86 * W;
  const h = one ? one.high * w : Math.min(high * H, 0.55 * w);
  const x = cx - w / 2;
  const y = cy - h / 2 - (foot ? 0.04 * H : 0);
  if (foot) {
    const [top, low] = [y + h + depth, y + h + 0.1 * H];
    pen.fill(
      polygon([x + 4 * u, top], [x + w - 4 * u, top], [x + w - 10 * u, low], [x + 10 * u, low]),
      shade(pen.base, -0.45),
    );
  }
  pen.solid(rounded(x, y, w, h, corner * u), [0, y, 0, y + h]);
  if (border) pen.stroke(rounded(x + 3 * u, y + 3 * u, w - 6 * u, h - 6 * u, 2.2 * u), pen.accent, 1.3 * u);
  if (one) pen.words(0, cx, y + h / 2, one.size * w);
  else pen.lines(cx, y + h / 2, w - 20 * u, h, ON_SIGN);
  return { x, y, w, h };
}

/**
 * Finds the height of a sign and its font size. A sign is as high as its text needs: a long name gives a low sign,
 * and initials give a high one. All parameters and results are fractions of the sign's width.
 */
function snug(pen: Pen, widest: number, highest: number): { high: number; size: number } {
  const { wide, high } = pen.ink(pen.texts[0], 100);
  const scale = Math.min(widest / wide, highest / high);
  return { high: Math.max(0.2, high * scale + 0.126), size: 100 * scale };
}

function disc(pen: Pen, y: number, r: number): void {
  const { cx } = pen;
  pen.solid(circle(cx, y, r), [cx - r, y - r, cx + r, y + r]);
}

function ornament(pen: Pen): void {
  const { W, H, u, cx, cy } = pen;
  const r = 0.36 * Math.min(W, H);
  const y = cy + 0.06 * H;
  const top = y - r;
  pen.stroke(circle(cx, top - 9 * u, 4 * u), shade(pen.accent, -0.1), 1.4 * u);
  pen.fill(rounded(cx - 6 * u, top - 5.5 * u, 12 * u, 7 * u, 1.5 * u), shade(pen.accent, 0.05));
  disc(pen, y, r);
  pen.lines(cx, y, 1.55 * r, r, ON_DISC);
}

function coaster(pen: Pen): void {
  const { W, H, u, cx, cy } = pen;
  const r = 0.4 * Math.min(W, H);
  disc(pen, cy, r);
  pen.stroke(circle(cx, cy, r - 3 * u), pen.accent, 1.4 * u);
  pen.lines(cx, cy, 1.55 * r, r, ON_DISC);
}

function mug(pen: Pen): void {
  const { ctx, W, H, u, cx, cy, base, depth } = pen;
  const w = Math.min(0.58 * W, 0.62 * H);
  const h = 0.7 * H;
  const x = cx - w / 2 - 0.05 * W;
  const y = cy - h / 2;
  const handle: Path = (c) => c.ellipse(x + 1.05 * w, cy, 0.2 * w, 0.24 * h, 0, -Math.PI / 2, Math.PI / 2);
  pen.stroke(handle, shade(base, -0.35), 0.13 * w, 0.6 * depth);
  pen.stroke(handle, shade(base, 0.02), 0.1 * w);

  const round = ctx.createLinearGradient(x, 0, x + w, 0);
  round.addColorStop(0, shade(base, -0.12));
  round.addColorStop(0.35, shade(base, 0.22));
  round.addColorStop(1, shade(base, -0.18));
  const corner = 6 * u;
  pen.fill((c) => {
    c.moveTo(x, y);
    c.lineTo(x + w, y);
    c.lineTo(x + w, y + h - corner);
    c.quadraticCurveTo(x + w, y + h, x + w - corner, y + h);
    c.lineTo(x + corner, y + h);
    c.quadraticCurveTo(x, y + h, x, y + h - corner);
  }, round);
  const rim: Path = (c) => c.ellipse(x + w / 2, y, w / 2, 3.2 * u, 0, 0, 2 * Math.PI);
  pen.fill(rim, shade(base, -0.3));
  pen.stroke(rim, shade(base, 0.3), 0.8 * u);
  pen.lines(x + w / 2, cy, 0.82 * w, h, ON_MUG, true);
}
