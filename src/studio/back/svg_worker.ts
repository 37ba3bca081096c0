/*
 * Draws the SVG from workerData at the given width and posts the PNG to the thread that started
 * this one. If anything here throws, svgPicture() gets an "error" event and rejects with its own
 * message.
 */
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { parentPort, workerData } from 'node:worker_threads';
import { initWasm, Resvg } from '@resvg/resvg-wasm';

/** Draws one SVG. svgPicture() may end this thread at any time. */
const { svg, width, fonts } = workerData as { svg: Uint8Array; width: number; fonts: Uint8Array[] };

// The library has to load its WebAssembly before the first Resvg is created.
await initWasm(await readFile(createRequire(import.meta.url).resolve('@resvg/resvg-wasm/index_bg.wasm')));
const drawing = new Resvg(svg, {
  fitTo: { mode: 'width', value: width },
  font: { fontBuffers: fonts, defaultFontFamily: 'Montserrat' },
});
parentPort!.postMessage(drawing.render().asPng());
