import { fork } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { stageApp } from '../../build/package/stage.js';
import type { Box } from '../../src/desktop/back/host.js';
import { tempDir } from '../../src/base/fixtures/temp_dir.js';

const HERE = import.meta.dirname;
const installed = tempDir();
const app = join(installed, 'resources', 'app');

beforeAll(() => {
  stageApp(app, { os: process.platform, cpu: process.arch });
  // Electron provides its own module, so the stand-in is placed outside the application's packages.
  const electron = join(installed, 'node_modules', 'electron');
  mkdirSync(electron, { recursive: true });
  cpSync(join(HERE, 'electron.mjs'), join(electron, 'electron.mjs'));
  writeFileSync(join(electron, 'package.json'), '{ "type": "module", "exports": "./electron.mjs" }');
});

interface Run {
  answer?: unknown;
  error?: string;
  /** The back end's requests to the system. */
  did: [string, ...unknown[]][];
  code: number;
  log: string;
}

async function run(platform: string, dataDir: string, page: string, args: string[] = []): Promise<Run> {
  const child = fork(join(HERE, 'start.mjs'), [app, page, ...args], {
    execArgv: [],
    env: {
      PATH: process.env.PATH,
      HOME: dataDir,
      TEMP: dataDir,
      STAND_IN_DATA: dataDir,
      STAND_IN_PLATFORM: platform,
    },
  });
  const result = { did: [] };
  child.on('message', (more: object) => Object.assign(result, more));
  const [code] = (await once(child, 'exit')) as [number];
  const log = join(dataDir, 'Pelmora', 'pelmora.log');
  return { ...result, code, log: existsSync(log) ? readFileSync(log, 'utf8') : '' };
}

test('an installed copy starts with all its parts, keeps the office through a shutdown, and restarts in view', async () => {
  const dataDir = tempDir();
  const first = await run('win32', dataDir, 'firstStart');
  expect(first).toMatchObject({ code: 0, answer: { found: null, research: { ok: true } } });
  expect(first.log).not.toContain('module');
  // The owner has turned off Pelmora's start at login in Windows, under "Startup apps". Only turning it on in Pelmora
  // enables it again. Saving other settings doesn't.
  const loginItems = first.did.filter(([what]) => what === 'login item');
  expect(loginItems).toMatchObject([
    ['login item', { enabled: false }],
    ['login item', { openAtLogin: true, enabled: true }],
    ['login item', { openAtLogin: true, enabled: false }],
  ]);

  const second = await run('win32', dataDir, 'restart', ['--hidden', '--other']);
  expect(second).toMatchObject({
    code: 0,
    answer: { from: 'file', data: { from: 'the last moment' }, keys: { anthropic: true } },
  });
  expect(second.did).toContainEqual(['relaunch', { args: ['--other'] }]);
  expect(second.did).not.toContainEqual(['show']);
});

test('quitting from a Mac’s Dock asks first if an agent is working, and a full-screen window leaves full screen before it hides', async () => {
  const { code, did, error } = await run('darwin', tempDir(), 'dock');
  expect({ code, error }).toEqual({ code: 0, error: undefined });
  const asked = 'Pelmora is still working';
  const seen = did.map(([what, ...about]) => (what === 'message' ? (about.at(-1) as Box).title : what));
  const order = [asked, 'leaves the full screen', 'hide'];
  expect(seen.filter((one) => order.includes(one!))).toEqual(order);
});

test('a Mac’s update is asked for before Pelmora has quit', async () => {
  const { code, did, log } = await run('darwin', tempDir(), 'update');
  expect(code).toBe(0);
  expect(log).not.toContain('module');
  expect(did).toContainEqual(['installs the update']);
});

test('a start that fails says so and ends, and the log tells why', async () => {
  const part = join(app, 'dist', 'shell', 'back', 'vault.js');
  renameSync(part, `${part}.away`);
  const { code, did, log } = await run('win32', tempDir(), 'restart');
  renameSync(`${part}.away`, part);
  expect(code).toBe(1);
  expect(did).toContainEqual(['message', expect.objectContaining({ message: "Pelmora couldn't start." })]);
  expect(log).toContain('vault.js');
});
