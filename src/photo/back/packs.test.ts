import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { fileServer, type Answer } from '../fixtures/file_server.js';
import { ensureFiles } from './ai_fetch.js';
import { AllowList, type AiPack, type AiPackFile } from './allow_list.js';
import { Packs } from './packs.js';

let server: Awaited<ReturnType<typeof fileServer>>;
beforeAll(async () => void (server = await fileServer()));
afterAll(() => server.close());
beforeEach(() => void (server.asked.length = 0));

const model = Buffer.alloc(300_000, 'model');
const signal = new AbortController().signal;
const refuse =
  (status: number): Answer =>
  (_request, answer) =>
    answer.writeHead(status).end();

function packs(files: AiPackFile[], root = tempDir()) {
  const pack: Partial<AiPack> = { kind: 'model', task: 'cutout', label: 'Small', files };
  const list = new AllowList({ packs: { small: pack } }, { anyLink: true });
  const made = new Packs(list, root, 'https://ai.test', 1.5);
  const folder = join(root, `small-${files[0]!.sha256!.slice(0, 8)}`);
  return { packs: made, root, folder };
}

describe('the downloads of the photo AI', () => {
  it('only missing files are downloaded, and the page can then read them', async () => {
    const { packs: all, folder } = packs([
      server.add('a.onnx', model),
      server.add('b.bin', Buffer.from('b')),
    ]);
    const progress: number[] = [];
    await all.setup(['small'], { signal, onProgress: ({ have, total }) => progress.push(have / total) });
    expect(progress.at(-1)).toBe(1);
    expect(progress).toEqual(progress.toSorted((a, b) => a - b));
    expect(all.installed('small')).toBe(true);
    expect(all.find(`small-${folder.slice(-8)}`, 'a.onnx')).toBe(join(folder, 'a.onnx'));
    await all.setup(['small'], { signal });
    expect(server.asked).toEqual(['a.onnx', 'b.bin']);
  });

  it('a stopped download continues where it ended', async () => {
    const { packs: all, folder } = packs([server.add('a.onnx', model)]);
    mkdirSync(folder);
    writeFileSync(join(folder, 'a.onnx.part'), model.subarray(0, 100_000));
    await all.setup(['small'], { signal });
    expect(server.asked).toEqual(['a.onnx bytes=100000-']);
    expect(readFileSync(join(folder, 'a.onnx'))).toEqual(model);
  });

  it('a file with the wrong SHA-256 is deleted', async () => {
    const file = server.add('a.onnx', model);
    const { packs: all, folder } = packs([{ ...file, sha256: 'a'.repeat(64) }]);
    await expect(all.setup(['small'], { signal })).rejects.toMatchObject({ damaged: true, plain: true });
    expect(readdirSync(folder)).toEqual([]);
  });

  it('a server that has refused because of too many requests is asked again', async () => {
    let times = 0;
    const busy: Answer = (request, answer, body) =>
      times++
        ? answer.writeHead(200, { 'content-length': body.length }).end(body)
        : refuse(429)(request, answer, body);
    await packs([server.add('a.onnx', model, busy)]).packs.setup(['small'], { signal });
    expect(times).toBe(2);
  });

  it.each([
    [403, { fatal: true, message: expect.stringMatching(/refused \(error 403\).*VPN/) }],
    [200, { fatal: true, message: expect.stringMatching(/a different file than this version expects/) }],
  ])('the error says why no server delivers the file: %s', async (status, error) => {
    const answer: Answer = (_request, reply) => reply.writeHead(status, { 'content-length': 2 }).end('no');
    const { packs: all } = packs([server.add('a.onnx', model, answer)]);
    await expect(all.setup(['small'], { signal })).rejects.toMatchObject(error);
  });

  it('a stopped download ends at once, and the next one in the queue still runs', async () => {
    const handle = new AbortController();
    const slow: Answer = (_request, answer, body) => {
      answer.writeHead(200, { 'content-length': body.length }).write(body.subarray(0, 1000));
      setTimeout(() => handle.abort(), 50);
    };
    const { packs: all, folder } = packs([server.add('a.onnx', model, slow)]);
    const first = all.setup(['small'], { signal: handle.signal });
    const second = all.setup(['small'], { signal });
    await expect(first).rejects.toMatchObject({ stopped: true });
    expect(existsSync(join(folder, 'a.onnx.part'))).toBe(true);
    server.add('a.onnx', model);
    await second;
    expect(all.installed('small')).toBe(true);
  });

  it('a download that waits for another one can be stopped at once', async () => {
    const [firstStop, secondStop] = [new AbortController(), new AbortController()];
    const endless: Answer = (_request, answer, body) =>
      answer.writeHead(200, { 'content-length': body.length }).write(body.subarray(0, 1000));
    const { packs: all } = packs([server.add('a.onnx', model, endless)]);
    const running = all.setup(['small'], { signal: firstStop.signal });
    const waiting = all.setup(['small'], { signal: secondStop.signal });
    secondStop.abort();
    await expect(waiting).rejects.toMatchObject({ stopped: true });
    await vi.waitFor(() => expect(server.asked).toEqual(['a.onnx']));
    firstStop.abort();
    await expect(running).rejects.toMatchObject({ stopped: true });
  });

  it('nothing is downloaded if the disk has too little space', async () => {
    const download = ensureFiles([server.add('a.onnx', model)], tempDir(), {
      signal,
      freeBytes: async () => 300_000_000,
    });
    await expect(download).rejects.toMatchObject({
      noSpace: true,
      message: expect.stringMatching(/about 301 MB/),
    });
    expect(server.asked).toEqual([]);
  });

  it('the folders of earlier versions are removed', async () => {
    const { packs: all, root, folder } = packs([server.add('a.onnx', model)]);
    mkdirSync(join(root, 'small-00000000'));
    mkdirSync(join(root, 'notes'));
    await all.setup(['small'], { signal });
    expect(readdirSync(root).toSorted()).toEqual(['notes', folder.slice(root.length + 1)]);
  });
});
