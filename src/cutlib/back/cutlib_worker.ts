import { parentPort, workerData } from 'node:worker_threads';
import { deflateSync } from 'node:zlib';
import { setFontBytes } from '../core/text.js';
import { answer, type CutRequest } from '../core/work.js';

/** The thread that makes cut files. It gets the font files' bytes at its start and reads no file itself. */
const { fonts } = workerData as { fonts: Record<string, Uint8Array> };
setFontBytes(fonts);

parentPort!.on('message', (request: CutRequest) => {
  const made = answer(request, (bytes) => deflateSync(bytes, { level: 6 }));
  const png = made.ok && request.op === 'files' ? (made.r as { png: Uint8Array }).png.buffer : undefined;
  parentPort!.postMessage(made, png ? [png as ArrayBuffer] : []);
});
