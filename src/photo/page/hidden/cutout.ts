import { PlainError } from '../../../base/core/plain_error.js';
import type { CutoutJob, Made, MadeFile } from '../../core/jobs.js';
import {
  alphaBBox,
  backdrop,
  BACKGROUNDS,
  fitRect,
  padBox,
  PRESETS,
  refineAlpha,
  shadowEllipse,
  isFlat,
  toMask,
  toTensor,
  type Box,
} from '../../core/photo_core.js';
import { dropCrumbs } from '../../core/crumbs.js';
import { followEdges } from '../../core/edges.js';
import { decode, resized, encode, fromPixels, newCanvas, pixelsOf, preview, type Canvas } from './canvas.js';
import { loadModel, threads } from './model.js';

/** Photos are scaled down to this longer side, in pixels. It is enough for any listing photo. */
const LONGEST = 4000;
/** Edges are searched for at this longer side, in pixels. A larger one would only take more time. */
const EDGE_SIDE = 1200;
/**
 * Pixels above this alpha belong to the product. If its box covers fewer than LEAST_AREA pixels, there is no product.
 */
const SOLID = 24;
const LEAST_AREA = 64;
const FILLED = 225;
/** A photo whose average red, green and blue add up to more than this is so bright that it gets a dark background. */
const BRIGHT = 540;
/** In bytes. Marketplaces handle photos best up to this size. */
const MOST_BYTES = 1000 * 1024;
const QUALITIES = [0.92, 0.86, 0.8, 0.72];
const NOTHING = 'No product was found in that photo. Use a photo with one product clearly in view.';

export class NoProduct extends PlainError {}

/** Cuts the product out of its photo and makes a listing photo with it. */
export async function cutout(job: CutoutJob, say: (text: string) => void): Promise<Made> {
  const began = performance.now();
  say('Getting your photo ready');
  const photo = await decode(job.input, LONGEST);
  const { width: W, height: H } = photo.canvas;

  say('Loading the photo AI');
  const {
    size = [1024, 1024],
    mean = [0.485, 0.456, 0.406],
    std = [0.229, 0.224, 0.225],
    post,
  } = job.model.io;
  const model = await loadModel(job);
  say('Finding your product');
  const [sw, sh] = size;
  const input = toTensor(pixelsOf(onBackground(photo, sw, sh)), sw, sh, mean, std);
  const from = performance.now();
  const output = await model.run(input, sw, sh);
  const ms = performance.now() - from;

  say('Cutting it out');
  const mask = toMask(output, sw * sh, post ?? 'minmax');
  // If the mask is nearly the same everywhere, no product was found. Only a solid mask is fine: the product fills the
  // whole photo. A completely flat output may also come from a graphics card that has failed, so it isn't reported as
  // `NoProduct`.
  if (mask[0]! < FILLED && mask.every((alpha) => Math.abs(alpha - mask[0]!) < SOLID))
    throw isFlat(output, sw * sh) ? new PlainError(NOTHING) : new NoProduct(NOTHING);
  dropCrumbs(mask, sw, sh);
  const box = removeBackground(photo, mask, sw, sh);
  const around = padBox(box, W, H, 0.02);
  const alone = newCanvas(around.w, around.h);
  alone.ctx.drawImage(photo.canvas, -around.x, -around.y);
  const files: MadeFile[] = [{ name: 'cutout.png', data: await encode(alone, 'png') }];

  say('Making your listing photo');
  const listing = compose(photo, box, job.opts);
  const file = await encodeListing(listing, job.opts.background === 'transparent');
  files.push(file, { name: 'preview.png', data: await preview(listing) });
  return {
    files,
    stats: {
      ms: Math.round(ms),
      total: Math.round(performance.now() - began),
      ep: model.ep,
      model: job.model.id,
      in: [W, H],
      out: [listing.canvas.width, listing.canvas.height],
      product: [box.w, box.h],
      bytes: file.data.length,
      threads: threads(job.rt.threads),
    },
  };
}

/**
 * Draws the photo on a background that its product stands out from. Otherwise, the photo AI would see transparent
 * parts as black.
 */
function onBackground({ canvas }: Canvas, width: number, height: number): Canvas {
  const [red = 0, green = 0, blue = 0] = pixelsOf(resized(canvas, 1, 1));
  const result = newCanvas(width, height);
  result.ctx.fillStyle = red + green + blue > BRIGHT ? '#404040' : '#ffffff';
  result.ctx.fillRect(0, 0, width, height);
  result.ctx.drawImage(canvas, 0, 0, width, height);
  return result;
}

/** Makes everything but the product transparent, and returns the product's box. */
function removeBackground(photo: Canvas, mask: Uint8ClampedArray, sw: number, sh: number): Box {
  const { width: W, height: H } = photo.canvas;
  const small = new Uint8ClampedArray(sw * sh * 4);
  mask.forEach((alpha, i) => (small[i * 4 + 3] = alpha));
  const k = Math.min(1, EDGE_SIDE / Math.max(W, H));
  const [ew, eh] = [W, H].map((side) => Math.max(1, Math.round(side * k))) as [number, number];
  const rough = pixelsOf(resized(fromPixels(small, sw, sh).canvas, ew, eh));
  const followed = followEdges(rough, pixelsOf(onBackground(photo, ew, eh)), ew, eh);
  const fullSize = pixelsOf(resized(fromPixels(followed, ew, eh).canvas, W, H));
  const alpha = new Uint8ClampedArray(W * H);
  for (let i = 0; i < alpha.length; i++) alpha[i] = fullSize[i * 4 + 3]!;
  const firm = refineAlpha(alpha);
  const pixels = pixelsOf(photo);
  // Parts that were already transparent stay transparent.
  for (let i = 0; i < firm.length; i++) pixels[i * 4 + 3] = Math.min(pixels[i * 4 + 3]!, firm[i]!);
  const box = alphaBBox(pixels, W, H, SOLID, 4);
  if (!box || box.w * box.h < LEAST_AREA) throw new NoProduct(NOTHING);
  photo.ctx.putImageData(new ImageData(pixels as Uint8ClampedArray<ArrayBuffer>, W, H), 0, 0);
  return box;
}

function compose({ canvas }: Canvas, box: Box, opts: CutoutJob['opts']): Canvas {
  const { w: OW, h: OH } = PRESETS[opts.preset] ?? { w: canvas.width, h: canvas.height };
  const listing = newCanvas(OW, OH);
  const { ctx } = listing;
  const background = BACKGROUNDS.includes(opts.background) ? opts.background : 'white';
  if (background === 'white') {
    ctx.fillStyle = '#ffffff';
    ctx.fillRect(0, 0, OW, OH);
  } else if (background !== 'transparent') {
    // Drawn at half the size to save time. The backdrops are so soft that it doesn't show.
    const [w, h] = [Math.ceil(OW / 2), Math.ceil(OH / 2)];
    ctx.drawImage(fromPixels(backdrop(background, w, h, opts.color), w, h).canvas, 0, 0, OW, OH);
  }
  const shadow = background !== 'transparent' && opts.shadow !== false;
  const placed = fitRect(box.w, box.h, OW, OH, opts.margin ?? 8, shadow);
  if (shadow) {
    const { cx, cy, rx, ry, blur, alpha } = shadowEllipse(placed, footOf(canvas, box));
    ctx.save();
    ctx.filter = `blur(${blur}px)`;
    ctx.fillStyle = `rgba(0, 0, 0, ${alpha})`;
    ctx.beginPath();
    ctx.ellipse(cx, cy, rx, ry, 0, 0, Math.PI * 2);
    ctx.fill();
    ctx.restore();
  }
  ctx.drawImage(canvas, box.x, box.y, box.w, box.h, placed.x, placed.y, placed.w, placed.h);
  return listing;
}

function footOf(canvas: Canvas['canvas'], { x, y, w, h }: Box): [number, number] {
  const high = Math.max(1, Math.round(0.02 * w));
  const strip = newCanvas(w, high);
  strip.ctx.drawImage(canvas, -x, high - y - h);
  const foot = alphaBBox(pixelsOf(strip), w, high, SOLID, 4);
  return foot ? [foot.x / w, (foot.x + foot.w) / w] : [0, 1];
}

async function encodeListing(listing: Canvas, seeThrough: boolean): Promise<MadeFile> {
  if (seeThrough) return { name: 'listing.png', data: await encode(listing, 'png') };
  let data = new Uint8Array();
  for (const quality of QUALITIES) {
    data = (await encode(listing, 'jpeg', quality)) as Uint8Array<ArrayBuffer>;
    if (data.length <= MOST_BYTES) break;
  }
  return { name: 'listing.jpg', data };
}
