import { execFileSync, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  copyFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { ModuleContext } from '../../base/back/context.js';
import { openPage } from '../../base/fixtures/page.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { realEngine } from '../fixtures/real_engine.js';
import { Bridge } from './bridge.js';
import { LINUX_ENGINE } from './builds.js';
import { ensureEngine, register } from './engine.js';
import { engineRoot } from './engine_files.js';
import { fetchedEngine, usesDebianPackages } from './fetched.js';
import { findEngine } from './find.js';
import { enginePlace } from './place.js';
import { EngineRun } from './run.js';

const UBUNTU = 'NAME="Ubuntu"\nVERSION_ID="24.04"\nID=ubuntu\nID_LIKE=debian\n';
const DEBIAN = 'VERSION_ID="13"\nID=debian\n';
/** Content of /etc/os-release for a test that plays another system. Empty: the real file is read. */
let system = '';
vi.mock('node:fs', async (load) => {
  const real = await load<typeof import('node:fs')>();
  const read = (...args: Parameters<typeof readFileSync>) =>
    system && args[0] === '/etc/os-release' ? system : real.readFileSync(...args);
  return { ...real, readFileSync: read };
});

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

function open(on: string, processor: NodeJS.Architecture = 'x64') {
  system = on;
  vi.spyOn(process, 'arch', 'get').mockReturnValue(processor);
  const [page, data, log] = [openPage(), tempDir(), vi.fn()];
  register({
    handle: page.handle,
    toWin() {},
    onPageReset() {},
    app: { packaged: false, path: () => data, onWillQuit() {} },
    DATA: () => data,
    file: (name: string) => join(data, name),
    prefs: () => ({}),
    log,
  } as unknown as ModuleContext);
  return { setUp: () => page.call('3d:engine-setup'), log };
}

/** Makes Pelmora look for its engine in an empty folder. */
function emptyFolder(): string {
  const folder = tempDir();
  vi.stubEnv('PELMORA_ENGINE', folder);
  return folder;
}

describe.runIf(process.platform === 'linux')('Linux', () => {
  /** Serves a small archive with Blender's folder layout in place of the pinned engine. */
  async function publish(sent = (archive: Buffer) => archive): Promise<void> {
    const dir = tempDir();
    mkdirSync(join(dir, LINUX_ENGINE.folder));
    const standIn = join(import.meta.dirname, '../fixtures/stand_in_engine.mjs');
    copyFileSync(standIn, join(dir, LINUX_ENGINE.folder, 'blender.mjs'));
    symlinkSync('blender.mjs', join(dir, LINUX_ENGINE.folder, 'blender'));
    execFileSync('python3', ['-m', 'tarfile', '-c', 'a.tar.xz', LINUX_ENGINE.folder], { cwd: dir });
    const archive = readFileSync(join(dir, 'a.tar.xz'));
    const server = createServer((_request, answer) => answer.end(sent(archive)));
    await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
    const real = { ...LINUX_ENGINE };
    Object.assign(LINUX_ENGINE, {
      url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
      mirrors: [],
      size: archive.length,
      sha256: createHash('sha256').update(archive).digest('hex'),
    });
    onTestFinished(() => {
      Object.assign(LINUX_ENGINE, real);
      server.close();
    });
  }

  test.each([
    [DEBIAN, 'x64', true],
    [DEBIAN, 'arm64', false],
    ['VERSION_ID="14"\nID=debian\n', 'x64', false],
    ['VERSION_ID="12"\nID=other\nID_LIKE=debian\n', 'x64', false],
  ])("Debian's packages for %j on %s: %s", (about, processor, uses) => {
    expect(usesDebianPackages(about, processor)).toBe(uses);
  });

  test("Ubuntu gets Blender's own archive; the engine starts, and the tests find it too", async () => {
    const folder = emptyFolder();
    await publish();
    expect(await open(UBUNTU).setUp()).toEqual({ ok: true });
    expect(readdirSync(folder)).toEqual(['5.2.1']);
    const exe = await ensureEngine();
    expect(findEngine('')).toBe(exe);
    const engine = new Bridge(exe);
    expect(await engine.start()).toMatchObject({ ready: true });
    await engine.quit();
  });

  test('an engine that lost some of its files is set up again from Settings', async () => {
    emptyFolder();
    await publish();
    const { setUp } = open(UBUNTU);
    await setUp();
    const exe = await ensureEngine();
    const run = new EngineRun();
    onTestFinished(() => run.stop());
    const start = () => run.with(exe, undefined, async () => {});
    truncateSync(exe);
    await expect(start()).rejects.toThrow('open Settings → 3D Workshop to set it up again');
    expect(await setUp()).toEqual({ ok: true });
    await start();
  });

  test('an archive with the wrong digest is not unpacked', async () => {
    const folder = emptyFolder();
    await publish((archive) => archive.toReversed() as Buffer);
    expect(await open(UBUNTU).setUp()).toMatchObject({ error: expect.stringContaining('was damaged') });
    expect(readdirSync(folder)).toEqual([]);
  });

  test("an engine with a room can read its own files, but not the owner's", () => {
    const home = tempDir();
    const own = join(home, '5.2.1', '5.2');
    const [modules, font] = [join(own, 'scripts', 'modules'), join(own, 'datafiles', 'font')];
    for (const dir of [modules, dirname(font)]) mkdirSync(dir, { recursive: true });
    for (const file of [font, join(home, 'letter')]) writeFileSync(file, '');
    writeFileSync(
      join(modules, 'bpy.py'),
      `class app: tempdir = ''\nclass utils: resource_path = {'LOCAL': ${JSON.stringify(own)}, 'SYSTEM': ''}.get`,
    );
    const script = `
import contain, sys
contain.shut_in()
font, letter = sys.argv[1:]
print(*(contain.refused(lambda: open(*how)) for how in ((font, 'r'), (font, 'w'), (letter, 'r'))))`;
    const { env } = enginePlace().launch('blender', { dir: tempDir(), temp: tempDir() });
    const refused = execFileSync('python3', ['-B', '-c', script, font, join(home, 'letter')], {
      cwd: engineRoot,
      env: { ...env, PYTHONPATH: modules },
      encoding: 'utf8',
    });
    expect(refused).toBe('False True True\n');
  });

  test('where no engine fits the chip, the error says so', async () => {
    emptyFolder();
    await publish();
    const answer = await open(DEBIAN, 'arm64').setUp();
    expect(answer).toMatchObject({ error: expect.stringContaining('64-bit Intel or AMD chip') });
  });
});

test.runIf(usesDebianPackages())("the owner reads why Debian's packages weren't fetched", () => {
  const [folder, programs] = [emptyFolder(), tempDir()];
  writeFileSync(join(programs, 'df'), '#!/bin/sh\necho; echo disk 0 0 122880\n', { mode: 0o755 });
  vi.stubEnv('PATH', `${programs}:${process.env.PATH}`);
  expect(fetchedEngine().status().error).toContain(`Check that you may write in ${folder}`);
  spawnSync('bash', [join(import.meta.dirname, '../../../build/fetch_engine.sh')]);
  expect(fetchedEngine().status().error).toMatch(/needs 3 GB of free disk space.* 120 MB.*start it again/);
});

test("a restriction that can't be applied is written to the support log once", async () => {
  const { log } = open(DEBIAN);
  const { launch } = Bridge.place;
  vi.spyOn(Bridge.place, 'launch').mockImplementation((exe) => {
    const made = launch(exe);
    // contain_files.py also needs "read", so it fails.
    return { ...made, env: { ...made.env, PLM_FILES: '{"write":[]}' } };
  });
  for (let i = 0; i < 2; i++) {
    const engine = new Bridge(realEngine());
    await engine.start();
    await expect.poll(() => engine.log.join('')).toContain('without a limit');
    await engine.quit();
  }
  const reports = log.mock.calls.filter(([line]) => String(line).includes('close_files'));
  expect(reports).toEqual([["The engine runs without a limit: close_files: 'read'"]]);
});
