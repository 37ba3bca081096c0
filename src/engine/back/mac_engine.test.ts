import { expect, test } from 'vitest';
import { LINUX_ENGINE, pinnedBuild, WIN_ENGINE } from './builds.js';
import { engineFor, INTEL_MAC, MAC_ENGINE } from './mac_engine.js';
import { sandboxCommand } from './mac_sandbox.js';
import { memoryWatch } from './memory_watch.js';

test('each computer gets its own engine build', () => {
  const windows = { ...MAC_ENGINE, kind: 'zip', mirrors: ['https://a'] };
  const mine = engineFor(windows, 'linux');
  mine.mirrors.pop();
  expect(engineFor(windows, 'linux')).toEqual(windows);
  expect(engineFor(windows, 'darwin', 'arm64')).toEqual(MAC_ENGINE);
  expect(engineFor(windows, 'darwin', 'x64').unsupported).toBe(INTEL_MAC);
});

test.each([
  ['win32', 'x64', WIN_ENGINE],
  ['darwin', 'arm64', MAC_ENGINE],
  ['linux', 'x64', LINUX_ENGINE],
])('%s on %s has a build that can be fetched and checked', (platform, processor, record) => {
  const build = pinnedBuild(undefined, platform, processor);
  expect(build).toEqual(record);
  expect(build.sha256).toMatch(/^[0-9a-f]{64}$/);
  expect(build.size).toBeGreaterThan(300e6);
  const servers = [build.url, ...build.mirrors];
  expect(new Set(servers.map((url) => new URL(url).host)).size).toBe(6);
  for (const url of servers) expect(url).toContain(`/release/Blender5.2/${build.folder}.${build.kind}`);
});

test('the sandbox is told its folders in the order its profile expects', () => {
  const folders = {
    profile: '/p.sb',
    work: '/w',
    tmp: '/var/folders/ab/T',
    userRes: '/r',
    appData: '/d',
    home: '/h',
  };
  const { args } = sandboxCommand('/e/Blender.app/Contents/MacOS/Blender', ['-b'], folders);
  expect(args.filter((arg) => arg !== '-D')).toEqual([
    '-f',
    '/p.sb',
    'ENGINE=/e/Blender.app',
    'WORK=/w',
    'PYC=/var/folders/ab/T',
    'TMP=/var/folders/ab/T',
    'VARF=/var/folders/ab',
    'BRES=/r',
    'APPDATA=/d',
    'HOME=/h',
    '/e/Blender.app/Contents/MacOS/Blender',
    '-b',
  ]);
  expect(() => sandboxCommand('/usr/bin/blender', [], folders)).toThrow(/isn't where Pelmora put it/);
});

test('an engine over 60% of the memory is reported once', async () => {
  const readings = [null, 60, 61, 90];
  const reported: number[] = [];
  const watch = memoryWatch(1, {
    total: 100,
    every: 1e6,
    onOver: (bytes) => reported.push(bytes),
    read: async () => readings.shift() ?? null,
  });
  for (let i = 0; i < 4; i++) await watch.tick();
  expect(reported).toEqual([61]);
});
