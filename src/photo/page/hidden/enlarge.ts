import { sysText } from '../../../base/core/system_words.js';
import { PlainError } from '../../../base/core/plain_error.js';
import type { EnlargeJob, Made } from '../../core/jobs.js';
import { enlargeTarget, pasteTile, regionTensor, tilePlan } from '../../core/photo_core.js';
import { decode, resized, encode, fromPixels, pixelsOf, preview } from './canvas.js';
import { loadModel, threads } from './model.js';

/** Makes a photo larger and sharper, tile by tile. */
export async function enlarge(job: EnlargeJob, say: (text: string) => void): Promise<Made> {
  const { scale: s = 4, tile, pad = 10 } = job.model.io;
  const wished = job.opts.scale === 2 ? 2 : 4;
  say('Getting your photo ready');
  const photo = await decode(job.input, 0);
  const { width: W, height: H } = photo.canvas;
  const maxMP = job.opts.maxMP ?? 36;
  // The model always enlarges 4 times, even if the owner wants 2 times.
  const target = enlargeTarget(W, H, 4, maxMP);
  if (!target.ok)
    throw new PlainError(
      sysText`That photo is too big to enlarge 4 times on this PC (it would be ${Math.round(target.mp)} megapixels). Use a photo under ${Math.round(Math.sqrt((maxMP * 1e6) / 16))} px on its longest side.`,
    );
  const pixels = pixelsOf(photo);
  let seeThrough = false;
  for (let i = 3; i < pixels.length && !seeThrough; i += 4) seeThrough = pixels[i]! < 255;

  say('Loading the photo AI');
  const model = await loadModel(job);
  const tiles = tilePlan(W, H, tile || 256, pad);
  const enlargedPixels = new Uint8ClampedArray(W * s * H * s * 4);
  const from = performance.now();
  for (const [i, part] of tiles.entries()) {
    say(`Enlarging: part ${i + 1} of ${tiles.length}`);
    const { px, py, pw, ph } = part;
    pasteTile(
      enlargedPixels,
      W * s,
      await model.run(regionTensor(pixels, W, px, py, pw, ph), pw, ph),
      part,
      s,
    );
  }
  const ms = performance.now() - from;

  say('Saving the bigger photo');
  let result = fromPixels(enlargedPixels, W * s, H * s);
  if (seeThrough) {
    result.ctx.globalCompositeOperation = 'destination-in';
    result.ctx.drawImage(photo.canvas, 0, 0, W * s, H * s);
  }
  if (wished !== s) result = resized(result.canvas, W * wished, H * wished);
  return {
    files: [
      { name: 'enlarged.png', data: await encode(result, 'png') },
      { name: 'preview.png', data: await preview(result) },
    ],
    stats: {
      ms: Math.round(ms),
      ep: model.ep,
      model: job.model.id,
      in: [W, H],
      out: [result.canvas.width, result.canvas.height],
      tiles: tiles.length,
      threads: threads(job.rt.threads),
    },
  };
}
