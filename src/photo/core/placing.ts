/** A rectangle in a picture, in pixels. */
export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

export function fitRect(
  w: number,
  h: number,
  pictureW: number,
  pictureH: number,
  marginPct: number,
  shadow: boolean,
): Box & { scale: number } {
  const pct = Number.isFinite(marginPct) ? marginPct : 0;
  const margin = (Math.min(40, Math.max(0, pct)) / 100) * Math.min(pictureW, pictureH);
  const roomW = Math.max(1, pictureW - 2 * margin);
  const roomH = Math.max(1, pictureH - 2 * margin - (shadow ? 0.04 * pictureH : 0));
  const scale = Math.min(roomW / w, roomH / h);
  const rw = Math.max(1, Math.round(w * scale));
  const rh = Math.max(1, Math.round(h * scale));
  return {
    x: Math.round((pictureW - rw) / 2),
    y: Math.round((pictureH - rh) / 2 - (shadow ? 0.02 * pictureH : 0)),
    w: rw,
    h: rh,
    scale,
  };
}

/**
 * Returns the smallest box around all values above the threshold, or null if there are none. A stride of 4 reads the
 * alpha channel of RGBA pixels.
 */
export function alphaBBox(
  data: ArrayLike<number>,
  w: number,
  h: number,
  threshold = 16,
  stride = 1,
): Box | null {
  let [x0, y0, x1, y1] = [w, h, -1, -1];
  for (let y = 0, at = stride - 1; y < h; y++)
    for (let x = 0; x < w; x++, at += stride) {
      if (!(data[at] > threshold)) continue;
      if (x < x0) x0 = x;
      if (x > x1) x1 = x;
      if (y < y0) y0 = y;
      y1 = y;
    }
  return x1 < 0 ? null : { x: x0, y: y0, w: x1 - x0 + 1, h: y1 - y0 + 1 };
}

/** Returns the box enlarged on all sides by a fraction of its longer side, but not beyond the picture. */
export function padBox(box: Box, w: number, h: number, fraction: number): Box {
  const pad = Math.round(fraction * Math.max(box.w, box.h));
  const x = Math.max(0, box.x - pad);
  const y = Math.max(0, box.y - pad);
  return { x, y, w: Math.min(w, box.x + box.w + pad) - x, h: Math.min(h, box.y + box.h + pad) - y };
}

/**
 * `foot` is the part of the product that touches the ground, as fractions of its width. A ball touches it only in the
 * middle.
 */
export function shadowEllipse(
  placed: Box,
  foot: readonly [from: number, to: number] = [0, 1],
): {
  cx: number;
  cy: number;
  rx: number;
  ry: number;
  blur: number;
  alpha: number;
} {
  const ry = Math.max(4, 0.06 * placed.w);
  return {
    cx: placed.x + (placed.w * (foot[0] + foot[1])) / 2,
    cy: placed.y + placed.h - 0.35 * ry,
    rx: Math.max(0.46 * (foot[1] - foot[0]), 0.26) * placed.w,
    ry,
    blur: Math.max(4, Math.round(0.035 * placed.w)),
    alpha: 0.38,
  };
}
