import { Worker } from 'node:worker_threads';
import { textOfFile } from '../../base/back/text_of_file.js';
import { PlainError } from '../../base/core/plain_error.js';
import { readFonts } from '../../cutlib/back/api.js';
import { plainColors } from './newer_colors.js';

const WIDTH = 480;
/** Computing time, which is the same on a busy computer. Real logos take a fraction of a second. */
const MOST_WORK = 6000;
const PATIENCE = 60_000;
const MOST_MEMORY = 600e6;
const LOOK_EVERY = 50;

const SORRY =
  "That SVG can't be drawn here, or takes too long. Save it as a PNG from your design app and pick that.";

/** What is left of colors that only better screens have: design apps write them after one that every screen has. */
const WIDE_COLOR = /(?:fill|stroke|(?:stop-|flood-)?color)\s?:\s?color\([^()]{0,99}\)\s?;?/g;
/** "var(--fill-0, #0A84FF)" */
const VARIABLE = /var\(\s?--[\w-]{1,99},((?:[^()]|\([^()]{0,99}\)){1,99})\)/g;

/** A drawing as all that read it here understand it: they take newer colors for black. */
export const plainSvg = (svg: Uint8Array): Buffer =>
  Buffer.from(plainColors(textOfFile(svg)).replace(WIDE_COLOR, '').replace(VARIABLE, '$1'));

/**
 * A stranger's drawing as a picture. A few kilobytes can hold billions of parts, and no count of them beforehand gets
 * every way to write that: so it is drawn where it can be ended.
 */
export function svgPicture(
  svg: Uint8Array,
  thread = new URL('./svg_worker.js', import.meta.url),
): Promise<Uint8Array> {
  const workerData = { svg: plainSvg(svg), width: WIDTH, fonts: Object.values(readFonts()) };
  const worker = new Worker(thread, { workerData, resourceLimits: { maxOldGenerationSizeMb: 256 } });
  const before = process.memoryUsage.rss();
  const began = Date.now();
  const work = process.cpuUsage();
  return new Promise<Uint8Array>((done, fail) => {
    const watch = setInterval(() => {
      const { user, system } = process.cpuUsage(work);
      const tooLong = (user + system) / 1000 > MOST_WORK || Date.now() - began > PATIENCE;
      if (tooLong || process.memoryUsage.rss() - before > MOST_MEMORY) end();
    }, LOOK_EVERY);
    const end = (png?: Uint8Array) => {
      clearInterval(watch);
      void worker.terminate();
      if (png) done(png);
      else fail(new PlainError(SORRY));
    };
    worker.on('message', end);
    worker.on('error', () => end());
    worker.on('exit', () => end());
  });
}
