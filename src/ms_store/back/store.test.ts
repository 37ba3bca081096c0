import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { familyFromExe, validFamily } from '../core/family.js';
import { parseTaskState } from '../core/startup_task.js';
import { familyFromIdentity, publisherId } from './identity.js';
import { packageRoot } from './package_root.js';
import { setupPaths } from './paths.js';
import { quietStart } from './quiet_start.js';

const FAMILY = 'Pelmora_8wekyb3d8bbwe';
const exe = (folder: string, app = 'app') => `C:\\Program Files\\WindowsApps\\${folder}\\${app}\\Pelmora.exe`;

test.each([
  [exe('Pelmora_1.24.1.0_x64__8WEKYB3D8BBWE'), FAMILY],
  [exe('Pelmora_1.24.1.0_neutral_en-us_8wekyb3d8bbwe', 'App'), FAMILY],
  [exe('Pelmora_1.24.1.0_x64__8wekyb3d8bbwe', 'bin'), null],
  [exe('Pelmora_1.24.1_x64__8wekyb3d8bbwe'), null],
  ['Pelmora.exe', null],
])('the program %s belongs to the package family %s', (path, family) => {
  expect(familyFromExe(path)).toBe(family);
});

test('the package family is computed from an identity the way Windows does it', () => {
  const microsoft = 'CN=Microsoft Corporation, O=Microsoft Corporation, L=Redmond, S=Washington, C=US';
  expect(publisherId(microsoft)).toBe('8wekyb3d8bbwe');
  expect(familyFromIdentity('Pelmora', microsoft)).toBe(FAMILY);
  expect(familyFromIdentity('P', microsoft)).toBe(null);
  for (const odd of ['Pelmora_8wekyb3d8bbwE', 'Pelmora_8wekyb3d8bbwi', "Pel'mora_8wekyb3d8bbwe", 7])
    expect(validFamily(odd)).toBe(false);
});

test("the package's folder has to exist, and Windows is asked only if it isn't found otherwise", () => {
  const env = { LOCALAPPDATA: 'L:' };
  const root = `L:\\Packages\\${FAMILY}\\LocalCache`;
  const asked: string[] = [];
  const find = (execPath: string, remembered: unknown, family: string, there = true) =>
    packageRoot({
      execPath,
      env,
      remembered,
      exists: (path) => there && path === `L:\\Packages\\${FAMILY}`,
      ask: (folder) => {
        asked.push(folder);
        return family;
      },
    });
  expect(find(exe('Pelmora_1.24.1.0_x64__8wekyb3d8bbwe'), '', '')).toEqual({ family: FAMILY, root });
  expect(find(exe('Pelmora_1.24.1.0_x64__0000000000000'), FAMILY, '')).toEqual({ family: FAMILY, root });
  expect(asked).toEqual([]);
  expect(find("D:\\it's\\app\\Pelmora.exe", {}, FAMILY)).toEqual({ family: FAMILY, root, asked: true });
  expect(asked).toEqual(["D:\\it's"]);
  expect(find('x', FAMILY, FAMILY, false)).toBe(null);
  expect(packageRoot({ execPath: '', env: {}, remembered: FAMILY })).toBe(null);
});

test("the Store build uses the package's own folders, or the usual ones if those aren't found", () => {
  const dir = tempDir();
  const set: Record<string, string> = {};
  const host = (packaged: boolean) => ({
    packaged,
    path: () => join(dir, 'usual'),
    setPath: (name: string, to: string) => void (set[name] = to),
  });
  const lines: unknown[] = [];
  const setUp = (env: NodeJS.ProcessEnv, packaged = false) =>
    setupPaths(host(packaged), (line) => lines.push(line), env);

  const env: NodeJS.ProcessEnv = {
    PLM_TEST_STORE: '1',
    PLM_TEST_STORE_ROOT: dir,
    PLM_TEST_STORE_OLD: '/old',
  };
  expect(setUp(env, true)).toMatchObject({ store: false, moved: false });
  expect(setUp({})).toMatchObject({ store: false });
  expect(set).toEqual({});

  expect(setUp(env)).toEqual({ store: true, moved: true, oldData: '/old', family: null });
  expect(set).toEqual({ userData: join(dir, 'Pelmora'), temp: join(dir, 'Temp') });
  expect(env).toMatchObject({ TEMP: set.temp, TMP: set.temp });
  expect(setUp({ ...env, PLM_TEST_STORE_OLD: join(dir, 'x', '..', 'PELMORA') }).oldData).toBe(null);
  expect(lines).toEqual([]);

  writeFileSync(join(dir, 'file'), '');
  for (const root of ['', join(dir, 'file')])
    expect(setUp({ ...env, PLM_TEST_STORE_ROOT: root })).toMatchObject({ store: true, moved: false });
  expect(lines.at(-1)).toContain("the package's own folder wasn't found");
});

const state = (value: string) => `\r\nHKEY_CURRENT_USER\\…\r\n    State    REG_DWORD    ${value}\r\n\r\n`;

test.each([
  [{ platform: 'darwin' }, 'not Windows'],
  [{ family: 'Pelmora' }, 'package family unknown'],
  [{ task: null }, 'startup task state unknown'],
  [{ task: state('0x1'), up: 5 }, 'startup task off'],
  [{ up: 120 }, 'PC just started'],
  [{ up: 121, since: ' 120\r\n' }, 'just signed in'],
  [{ since: '121' }, 'not at sign-in'],
  [{ since: '-5' }, 'sign-in time unknown'],
  [{ since: null }, 'sign-in time unknown'],
  [{ up: Number.NaN, since: new Error('x') }, 'check failed'],
  [{ since: 'never' }, 'check too slow'],
])('a start with %j is judged as "%s"', async (around, why) => {
  const {
    platform = 'win32',
    family = FAMILY,
    task = state('0x2'),
    up = 9999,
    since = '9',
  } = around as {
    platform?: string;
    family?: string;
    task?: string | null;
    up?: number;
    since?: string | Error | null;
  };
  const run = (program: string) => {
    if (program.endsWith('reg.exe')) return Promise.resolve(task);
    if (since === 'never') return new Promise<null>(() => {});
    return since instanceof Error ? Promise.reject(since) : Promise.resolve(since);
  };
  const answer = await quietStart(family, { platform, run, env: {}, upFor: () => up, timeLimit: 50 });
  expect(answer).toEqual({ quiet: why.startsWith('PC') || why.startsWith('just'), why });
});

test('the startup task can be turned on by the owner or by their company', () => {
  const expected = { '0x0': false, '0x1': false, '0x2': true, '0x3': false, '0x4': true, x: null };
  for (const [value, isOn] of Object.entries(expected))
    expect(parseTaskState(state(value)), value).toBe(isOn);
});
