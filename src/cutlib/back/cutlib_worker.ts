import { parentPort, workerData } from 'node:worker_threads';
import { deflateSync } from 'node:zlib';
import { setFontBytes } from '../core/text.js';
import { answer, type CutRequest } from '../core/work.js';

/** The worker thread that makes cut files. It gets the fonts as bytes when it starts, and reads no files. */
const { fonts } = workerData as { fonts: Record<string, Uint8Array> };
setFontBytes(fonts);

parentPort!.on('message', (request: CutRequest) => {
  const reply = answer(request, (bytes) => deflateSync(bytes, { level: 6 }));
  const png = reply.ok && request.op === 'files' ? (reply.r as { png: Uint8Array }).png.buffer : undefined;
  parentPort!.postMessage(reply, png ? [png as ArrayBuffer] : []);
});
