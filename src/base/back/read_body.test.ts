import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test } from 'vitest';
import { readBody } from './read_body.js';

test('a small answer that unpacks to a large one is not read to its end', async () => {
  const server = createServer((_asked, answer) => {
    answer.setHeader('content-encoding', 'gzip');
    answer.end(gzipSync(Buffer.alloc(5_000_000)));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  expect(await readBody(await fetch(url), 4_999_999)).toBeNull();
  expect(await readBody(await fetch(url), 5_000_000)).toHaveLength(5_000_000);
});
