import { Worker } from 'node:worker_threads';
import { textOfFile } from '../../base/back/text_of_file.js';
import { PlainError } from '../../base/core/plain_error.js';
import { readFonts } from '../../cutlib/back/api.js';
import { plainColors } from './newer_colors.js';

const WIDTH = 480;
/**
 * Milliseconds of CPU time, which doesn't depend on how busy the computer is. Real logos take a fraction of a second.
 */
const MOST_WORK = 6000;
const PATIENCE = 60_000;
const MOST_MEMORY = 600e6;
const LOOK_EVERY = 50;

const SORRY =
  "That SVG can't be drawn here, or takes too long. Save it as a PNG from your design app and pick that.";

/**
 * Colors in color() notation that plainColors() couldn't convert. They can be removed, because design apps write an
 * ordinary color before them.
 */
const WIDE_COLOR = /(?:fill|stroke|(?:stop-|flood-)?color)\s?:\s?color\([^()]{0,99}\)\s?;?/g;
/** A CSS variable with a fallback, which replaces it: "var(--fill-0, #0A84FF)" */
const VARIABLE = /var\(\s?--[\w-]{1,99},((?:[^()]|\([^()]{0,99}\)){1,99})\)/g;

/** Simplifies the colors of an SVG, because the libraries that read it here would show newer ones as black. */
export const plainSvg = (svg: Uint8Array): Buffer =>
  Buffer.from(plainColors(textOfFile(svg)).replace(WIDE_COLOR, '').replace(VARIABLE, '$1'));

/**
 * Converts an SVG to a PNG. The SVG may come from a stranger, and a few kilobytes can contain billions of shapes. No
 * check can find all such files, so each is drawn in a thread that is ended when it takes too long.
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
