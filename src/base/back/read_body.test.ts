/*
 * Serves a compressed response from a local server and reads it with readBody(), to show that the
 * limit counts unpacked bytes.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test } from 'vitest';
import { readBody } from './read_body.js';

test('reading stops at the limit when a small compressed response unpacks to a large one', async () => {
  const server = createServer((_request, response) => {
    response.setHeader('content-encoding', 'gzip');
    response.end(gzipSync(Buffer.alloc(5_000_000)));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  // The system picks the port, so the address is known only once the server listens.
  await once(server, 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  expect(await readBody(await fetch(url), 4_999_999)).toBeNull();
  // A body of exactly the limit is still accepted; one byte less room gives null.
  expect(await readBody(await fetch(url), 5_000_000)).toHaveLength(5_000_000);
});
