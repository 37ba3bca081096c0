import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { sculpture } from '../../../e2e/services/sculpture.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { fetchModel, modelUrlOk } from './fetch_model.js';

const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
let also: string;
const server = createServer(({ url = '' }, answer) => {
  const turns = /^\/turn(\d+)$/.exec(url)?.[1];
  if (turns)
    answer.writeHead(302, { location: turns === '1' ? '/model' : `/turn${Number(turns) - 1}` }).end();
  else PATHS[url]!(answer);
});
const PATHS: Record<string, (answer: ServerResponse) => void> = {
  '/model': (answer) => answer.end(sculpture()),
  '/away': (answer) => answer.writeHead(302, { location: 'https://10.0.0.5/model' }).end(),
  '/declared': (answer) => answer.writeHead(200, { 'content-length': String(3 * 1024 * 1024) }).write('x'),
  '/endless': (answer) => {
    answer.on('error', () => {});
    const more = () => answer.destroyed || (answer.write(Buffer.alloc(200_000)), setTimeout(more, 1));
    more();
  },
  '/cut': (answer) => answer.writeHead(200, { 'content-length': '100' }).write('x', () => answer.destroy()),
  '/slow': (answer) => answer.writeHead(200).write('x'),
  '/busy': (answer) => answer.writeHead(502).end(),
  '/page': (answer) => answer.end('<html>'),
};
beforeAll(async () => {
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  also = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.close();
  server.closeAllConnections();
});

test.each([
  ['https://assets.meshy.ai/a.glb', true],
  ['https://MESHY.ai./a.glb', true],
  ['https://meshy.ai.example.com/a.glb', true],
  ['http://assets.meshy.ai/a.glb', false],
  ['https://me:pw@assets.meshy.ai/a.glb', false],
  ['https://10.0.0.5/a', false],
  ['https://0x7f.1/a', false],
  ['https://[::1]/a', false],
  ['https://printer.local/a', false],
  ['https://nas/a', false],
  ['file:///etc/passwd', false],
  ['nothing', false],
])('%s may be fetched: %s', (link, fine) => {
  warned.mockClear();
  expect(modelUrlOk(link)).toBe(fine);
  expect(warned.mock.calls.length).toBe(link.includes('example.com') ? 1 : 0);
});

test('a model is downloaded over up to four redirects, and the file exists when the call returns', async () => {
  const file = join(tempDir(), 'model.glb');
  const bytes = await fetchModel(`${also}/turn4`, file, { also, glb: true });
  expect(bytes.equals(sculpture()) && readFileSync(file).equals(bytes)).toBe(true);
});

test.each([
  ['/turn5', "Couldn't download the model from Meshy (302)."],
  [
    '/away',
    "Meshy sent a download link Pelmora doesn't recognize, so the model wasn't downloaded. Try again.",
  ],
  ['/declared', 'The model from Meshy is too large.'],
  ['/endless', 'The model from Meshy is too large.'],
  ['/cut', 'The download from Meshy was cut off. Try again.'],
  ['/slow', 'The download from Meshy was cut off. Try again.'],
  [
    '/page',
    "The model from Meshy didn't pass Pelmora's file check, so it wasn't opened. Try making it again.",
  ],
])('%s: %s', async (path, message) => {
  const file = join(tempDir(), 'model.glb');
  const options = { also, who: 'Meshy', max: 2, glb: true, ...(path === '/slow' && { timeout: 200 }) };
  await expect(fetchModel(also + path, file, options)).rejects.toThrow(message);
  expect(existsSync(file)).toBe(false);
});

test('a paid model is downloaded again if the connection breaks off', async () => {
  const replies = [PATHS['/cut']!, PATHS['/busy']!, PATHS['/model']!];
  PATHS['/shaky'] = (answer) => replies.shift()!(answer);
  const bytes = await fetchModel(`${also}/shaky`, join(tempDir(), 'model.glb'), { also, glb: true });
  expect(bytes.equals(sculpture())).toBe(true);
});

test('a stopped download is not reported as a failure', async () => {
  const stop = new AbortController();
  const waiting = fetchModel(`${also}/slow`, join(tempDir(), 'm.glb'), { also, signal: stop.signal });
  setTimeout(() => stop.abort(), 50);
  await expect(waiting).rejects.toMatchObject({ stopped: true, message: 'Stopped.' });
});
