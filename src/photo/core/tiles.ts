/**
 * The enlarger processes a picture in tiles. Each tile is processed with some of the pixels around it, which are cut
 * off afterwards. Otherwise, seams between the tiles would show.
 */
export interface Tile {
  x: number;
  y: number;
  w: number;
  h: number;
  /** The area that is processed: the tile and the pixels around it. */
  px: number;
  py: number;
  pw: number;
  ph: number;
  /** Where the tile itself starts within the processed area. */
  ix: number;
  iy: number;
}

export function tilePlan(width: number, height: number, tile = 256, pad = 10): Tile[] {
  const size = Math.max(16, Math.trunc(tile));
  const edge = Math.max(0, Math.trunc(pad));
  const plan: Tile[] = [];
  for (let y = 0; y < height; y += size)
    for (let x = 0; x < width; x += size) {
      const w = Math.min(size, width - x);
      const h = Math.min(size, height - y);
      const px = Math.max(0, x - edge);
      const py = Math.max(0, y - edge);
      const pw = Math.min(width, x + w + edge) - px;
      const ph = Math.min(height, y + h + edge) - py;
      plan.push({ x, y, w, h, px, py, pw, ph, ix: x - px, iy: y - py });
    }
  return plan;
}

export function regionTensor(
  rgba: ArrayLike<number>,
  width: number,
  x: number,
  y: number,
  w: number,
  h: number,
): Float32Array {
  const plane = w * h;
  const out = new Float32Array(3 * plane);
  for (let yy = 0, i = 0; yy < h; yy++)
    for (let xx = 0, from = ((y + yy) * width + x) * 4; xx < w; xx++, i++, from += 4)
      for (let c = 0; c < 3; c++) out[c * plane + i] = rgba[from + c] / 255;
  return out;
}

export function pasteTile(
  target: Uint8ClampedArray,
  width: number,
  result: ArrayLike<number>,
  tile: Tile,
  scale: number,
): void {
  const row = tile.pw * scale;
  const plane = row * tile.ph * scale;
  for (let yy = 0; yy < tile.h * scale; yy++) {
    let from = (tile.iy * scale + yy) * row + tile.ix * scale;
    let to = ((tile.y * scale + yy) * width + tile.x * scale) * 4;
    for (let xx = 0; xx < tile.w * scale; xx++, from++, to += 4) {
      for (let c = 0; c < 3; c++) target[to + c] = Math.round(result[c * plane + from] * 255);
      target[to + 3] = 255;
    }
  }
}
