/*
 * Reads a file for a reply: whole, as one requested range, or, above the size limit, just its size
 * in a header so that the page can ask for ranges.
 */
import { open } from 'node:fs/promises';
import { IN_PIECES } from '../../core/messages.js';

export interface Reply {
  status: number;
  headers: Record<string, string>;
  body: Uint8Array;
}

/** The page fetches larger files in pieces, because Chromium ends if a reply is longer than 78 MB. */
const LARGE = 64 << 20;
/**
 * Open ranges such as `bytes=5-` don't match and count as no range.
 */
const RANGE = /^bytes=(\d+)-(\d+)$/;

export async function serveFile(
  path: string,
  { status, headers }: Omit<Reply, 'body'>,
  range = '',
): Promise<Reply> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const asked = RANGE.exec(range);
    if (!asked && size > LARGE)
      return { status, headers: { ...headers, [IN_PIECES]: String(size) }, body: new Uint8Array() };
    if (!asked) return { status, headers, body: await file.readFile() };
    // For a 100-byte file, 90-199 becomes 90-99 and gives 10 bytes; a start of 150 gives an empty
    // body.
    const [from, to] = [Number(asked[1]), Math.min(Number(asked[2]), size - 1)];
    const body = Buffer.alloc(Math.max(0, to - from + 1));
    const { bytesRead } = await file.read(body, 0, body.length, from);
    return {
      status: 206,
      headers: { ...headers, 'content-range': `bytes ${from}-${to}/${size}` },
      body: body.subarray(0, bytesRead),
    };
  } finally {
    await file.close();
  }
}
