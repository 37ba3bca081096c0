import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, expect, test } from 'vitest';
import { PICTURE } from '../../../e2e/services/printers/machine.js';
import { cameraPicture, sameHostLink } from './camera_link.js';
import type { Link } from './driver.js';

/** A computer with two printers. The camera of the second one is unplugged. */
const computer = createServer(({ url }, answer) => {
  const first = url?.startsWith('/webcam/');
  answer.writeHead(first ? 200 : 503).end(first ? PICTURE : '');
}).listen(0, '127.0.0.1');
await once(computer, 'listening');
afterAll(() => computer.close());

const { port } = computer.address() as AddressInfo;
const target = { host: '127.0.0.1', ip: '127.0.0.1', port, tls: false, pin: null };
const picture = (...links: string[]) => cameraPicture({ target, secret: '' } as unknown as Link, links);

test('a printer never shows the camera of another one on the same computer', async () => {
  const seen = { mime: 'image/jpeg' };
  await expect(picture('http://127.0.0.1:8080/?action=snapshot')).resolves.toMatchObject(seen);
  await expect(picture()).resolves.toMatchObject(seen);
  await expect(picture('/webcam2/?action=snapshot')).rejects.toThrow();
});

test('a space in the path of a camera is encoded', () => {
  expect(sameHostLink('/cam 2/?action=snapshot ', target)?.path).toBe('/cam%202/?action=snapshot');
});
