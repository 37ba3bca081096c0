import { createHash } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { readJsonBody } from '../../base/back/read_body.js';

const TIME_LIMIT = 20_000;
const LARGEST_JSON = 2 ** 20;
const LARGEST_FILE = 2 ** 30;

/** Loads a small JSON file from the maker's website, never from a cache. */
export async function fetchJson(url: string): Promise<unknown> {
  const answer = await fetch(url, {
    headers: { 'cache-control': 'no-cache' },
    signal: AbortSignal.timeout(TIME_LIMIT),
  });
  if (!answer.ok) throw new Error(`${url} answered ${answer.status}`);
  return readJsonBody(answer, LARGEST_JSON);
}

export async function fetchFile(url: string, to: string): Promise<void> {
  const answer = await fetch(url);
  if (!answer.ok || !answer.body) throw new Error(`${url} answered ${answer.status}`);
  await pipeline(Readable.fromWeb(answer.body as ReadableStream), limited, createWriteStream(to));
}

/** Throws if the download gets too large. A compressed response could otherwise fill the disk. */
async function* limited(parts: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
  let size = 0;
  for await (const part of parts) {
    size += part.length;
    if (size > LARGEST_FILE) throw new Error('The update is too large.');
    yield part;
  }
}

export async function sha512Of(file: string): Promise<string> {
  const hash = createHash('sha512');
  await pipeline(createReadStream(file), hash);
  return hash.digest('base64');
}
