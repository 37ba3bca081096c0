import { execFileSync } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { basename, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import type { EngineState } from '../core/channels.js';
import { engineSetup } from './setup.js';

/** Files that another program has locked, and how many more attempts fail. */
const lockedFiles = new Map<string, number>();
vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof import('node:fs/promises')>();
  const refuse = (path: string) => {
    const left = lockedFiles.get(basename(path)) ?? 0;
    if (left) lockedFiles.set(basename(path), left - 1);
    if (left) throw Object.assign(new Error('held'), { code: 'EPERM' });
  };
  return {
    ...real,
    rename: async (from: string, to: string) => (refuse(from), real.rename(from, to)),
    rm: async (path: string, options: object) => (refuse(path), real.rm(path, options)),
  };
});

let archive: Buffer;
let serverUrl = '';
let serve: (path: string, from: number, answer: ServerResponse, request: IncomingMessage) => void;
const requests: string[] = [];
const server = createServer((request, answer) => {
  const from = Number(/bytes=(\d+)-/.exec(request.headers.range ?? '')?.[1] ?? 0);
  requests.push(`${request.url} ${from}`);
  serve(request.url!, from, answer, request);
});

beforeAll(async () => {
  const dir = tempDir();
  mkdirSync(join(dir, 'blender-x'));
  writeFileSync(join(dir, 'blender-x', 'blender.exe'), randomBytes(300_000));
  const pack = "import shutil,sys; shutil.make_archive(sys.argv[1]+'/a','zip',sys.argv[1],'blender-x')";
  execFileSync('python3', ['-c', pack, dir]);
  archive = readFileSync(join(dir, 'a.zip'));
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  serverUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => server.close());

/** Sends the archive, from the requested byte on. */
const sendArchive: typeof serve = (_path, from, answer) => {
  const range = { 'content-range': `bytes ${from}-${archive.length - 1}/${archive.length}` };
  answer.writeHead(from ? 206 : 200, from ? range : { 'content-length': archive.length });
  answer.end(archive.subarray(from));
};
const refuse =
  (status: number): typeof serve =>
  (_path, _from, answer) =>
    answer.writeHead(status).end();

function setup(mirrors: string[] = [], more: object = {}, freeSpace?: () => number) {
  requests.length = 0;
  const root = join(tempDir(), 'engine');
  const made = engineSetup({
    root: () => root,
    retryMs: 1.5,
    freeSpace,
    build: {
      version: '5.2.1',
      kind: 'zip',
      url: `${serverUrl}/main`,
      mirrors: mirrors.map((name) => `${serverUrl}/${name}`),
      sha256: createHash('sha256').update(archive).digest('hex'),
      size: archive.length,
      folder: 'blender-x',
      exe: 'blender.exe',
      ...more,
    },
  });
  const states: EngineState[] = [];
  made.onProgress((state) => states.push(state));
  return { ...made, root, part: join(root, 'engine-5.2.1.zip.part'), told: () => states.map((s) => s.state) };
}

test('concurrent callers share one download; other versions and leftovers are deleted', async () => {
  serve = sendArchive;
  const engine = setup();
  for (const old of ['5.1.0', '5.2 or old', 'unpack-999999999'])
    mkdirSync(join(engine.root, old), { recursive: true });
  expect(engine.status()).toEqual({ state: 'missing', size: 0 });
  const paths = await Promise.all([engine.setup(), engine.setup(), engine.setup()]);
  expect(new Set(paths)).toEqual(new Set([join(engine.root, '5.2.1', 'blender.exe')]));
  expect(requests).toEqual(['/main 0']);
  expect(engine.told().filter((s, i, all) => s !== all[i - 1])).toEqual([
    'downloading',
    'checking',
    'unpacking',
    'ready',
  ]);
  expect(readdirSync(engine.root).toSorted()).toEqual(['5.2 or old', '5.2.1']);
  expect(engine.status()).toEqual({ state: 'ready' });
});

test('nothing is downloaded twice if an antivirus locks the new folder and leftovers', async () => {
  serve = sendArchive;
  const engine = setup();
  mkdirSync(join(engine.root, '5.1.0'), { recursive: true });
  lockedFiles.set('blender-x', 2).set('5.1.0', 1);
  expect(existsSync(await engine.setup())).toBe(true);
  expect(engine.status()).toEqual({ state: 'ready' });
  expect([...lockedFiles.values()]).toEqual([0, 0]);
});

test('the download stops when the last caller has stopped, and is resumed later', async () => {
  const half = archive.length >> 1;
  let sent = () => {};
  const begun = new Promise<void>((done) => (sent = done));
  serve = (_path, _from, answer) => {
    answer.writeHead(200, { 'content-length': archive.length });
    answer.write(archive.subarray(0, half), () => sent());
  };
  const engine = setup();
  const [a, b] = [new AbortController(), new AbortController()];
  const waits = [a, b].map((stop) => engine.setup({ signal: stop.signal }));
  const results = Promise.allSettled(waits);
  await begun;
  await expect.poll(() => existsSync(engine.part) && statSync(engine.part).size).toBe(half);
  a.abort();
  await expect(waits[0]).rejects.toMatchObject({ message: 'Stopped.', stopped: true });
  expect(engine.status().state).toBe('downloading');
  b.abort();
  serve = sendArchive;
  // Start again at once, while the stopped run is still cleaning up.
  await engine.setup();
  await results;
  expect(engine.told()).toContain('missing');
  expect(requests).toEqual(['/main 0', `/main ${half}`]);
});

test('the download survives an interruption, a refused range and a server that starts over', async () => {
  const cut = 1000;
  let turn = 0;
  const engine = setup();
  const cutOff = async (answer: ServerResponse, request: IncomingMessage) => {
    answer.writeHead(200, { 'content-length': archive.length });
    answer.write(archive.subarray(0, cut));
    await expect.poll(() => existsSync(engine.part) && statSync(engine.part).size).toBe(cut);
    request.destroy();
  };
  serve = (path, from, answer, request) => {
    turn++;
    if (turn === 1 || turn === 3) void cutOff(answer, request);
    else if (turn === 2) answer.writeHead(416).end();
    else sendArchive(path, turn === 4 ? 0 : from, answer, request);
  };
  await engine.setup();
  expect(requests).toEqual(['/main 0', `/main ${cut}`, '/main 0', `/main ${cut}`]);
});

test("a server with a wrong file is skipped, even if it doesn't send the file's length", async () => {
  serve = (path, from, answer, request) => {
    if (path === '/main') return void answer.writeHead(200, { 'content-length': 5 }).end('other');
    if (path === '/endless') return void answer.writeHead(200).end(Buffer.alloc(archive.length + 1));
    return path === '/good'
      ? sendArchive(path, from, answer, request)
      : refuse(403)(path, from, answer, request);
  };
  await setup(['endless', 'good']).setup();
  expect(requests).toEqual(['/main 0', '/endless 0', '/good 0']);
  await expect(setup(['a', 'b']).setup()).rejects.toThrow('refused (error wrong file, 403). This is');
  const none = setup(['endless']);
  await expect(none.setup()).rejects.toThrow('refused (error wrong file).');
  expect(requests).toHaveLength(2);
  expect(none.status().state).toBe('missing');
});

test('a server with a damaged copy is skipped, and a partial download is kept if all servers refuse', async () => {
  const damaged = Buffer.from(archive).fill(0, 100, 200);
  serve = (path, from, answer, request) => {
    if (path !== '/main') return sendArchive(path, from, answer, request);
    answer.writeHead(200, { 'content-length': damaged.length }).end(damaged);
  };
  await setup(['good']).setup();
  expect(requests).toEqual(['/main 0', '/good 0']);

  const engine = setup();
  mkdirSync(engine.root);
  writeFileSync(engine.part, archive.subarray(0, 1000));
  serve = refuse(403);
  await expect(engine.setup()).rejects.toThrow('refused (error 403)');
  expect(statSync(engine.part).size).toBe(1000);
});

test('leftovers of an interrupted installation are deleted at the next start', async () => {
  serve = sendArchive;
  const engine = setup();
  await engine.tidy();
  await engine.setup();
  writeFileSync(engine.part, archive);
  mkdirSync(join(engine.root, 'unpack-999999999'));
  await engine.tidy();
  expect(readdirSync(engine.root)).toEqual(['5.2.1']);
});

const PAGE = '<!doctype html><title>Just a moment</title>Prove that you are human.';
const HTML = { 'content-type': 'text/html; charset=UTF-8' };
test.each([
  ['refused', 403, HTML, PAGE, 1000],
  ['of a known length', 200, { ...HTML, 'content-length': PAGE.length }, PAGE, 1000],
  ['of no known length', 200, HTML, PAGE, 1000],
  ['compressed', 200, { ...HTML, 'content-encoding': 'gzip' }, gzipSync(PAGE), 1000],
  ['that is not called one', 200, {}, PAGE, 0],
])('a server that sends a web page is skipped: %s', async (_name, status, headers, page, kept) => {
  serve = (path, from, answer, request) =>
    path === '/main' ? answer.writeHead(status, headers).end(page) : sendArchive(path, from, answer, request);
  const engine = setup(['good']);
  mkdirSync(engine.root);
  writeFileSync(engine.part, archive.subarray(0, 1000));
  await engine.setup();
  expect(requests).toEqual(['/main 1000', `/good ${kept}`]);
});

test.each([
  ['a damaged file', { sha256: 'x' }, 'The 3D engine download was damaged. Try again.', false],
  ['an odd package', { folder: 'blender-y' }, "The 3D engine package didn't look right. Try again.", true],
  [
    'no server in reach',
    { url: 'http://127.0.0.1:1/x' },
    'Check your internet connection, then try again.',
    false,
  ],
  ['a computer that cannot', { unsupported: 'Not here.' }, 'Not here.', false],
])('%s', async (_name, more, sentence, kept) => {
  serve = sendArchive;
  const engine = setup([], more);
  await expect(engine.setup()).rejects.toThrow(sentence);
  expect(engine.told().at(-1)).toBe('error');
  expect(existsSync(engine.part)).toBe(kept);
});

test('a full disk is reported before anything is downloaded', async () => {
  serve = sendArchive;
  const root = tempDir();
  const url = `${serverUrl}/main`;
  const build = {
    version: '1.0.0',
    kind: 'zip',
    url,
    mirrors: [],
    sha256: '',
    size: 9,
    folder: '',
    exe: 'x',
  };
  requests.length = 0;
  const engine = engineSetup({ root: () => root, build, freeSpace: () => 1.59e9 });
  await expect(engine.setup()).rejects.toThrow('needs about 1.5 GB of free disk space');
  expect(requests).toEqual([]);
});

test('leftovers of an earlier attempt are deleted before the disk space is checked', async () => {
  const engine = setup(
    [],
    { size: 20e6, sha256: createHash('sha256').update(Buffer.alloc(20e6)).digest('hex') },
    () => (existsSync(unpacked) ? 1e9 : 1.59e9),
  );
  const unpacked = join(engine.root, `unpack-${process.pid}`);
  mkdirSync(unpacked, { recursive: true });
  writeFileSync(engine.part, '');
  truncateSync(engine.part, 20e6);
  await expect(engine.setup()).rejects.toThrow("Couldn't unpack the 3D engine.");
});
