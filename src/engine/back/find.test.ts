import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { findEngine } from './find.js';

const PROGRAMS = 'Programs/Blender Foundation';
const find = (files: string[], platform = 'win32', preferred?: string) => {
  const home = tempDir();
  for (const file of files) {
    mkdirSync(dirname(join(home, file)), { recursive: true });
    writeFileSync(join(home, file), '<key>CFBundleShortVersionString</key><string>4.5.1</string>');
  }
  const env = { ProgramFiles: join(home, 'PF'), 'ProgramFiles(x86)': join(home, 'PF86'), LOCALAPPDATA: home };
  const found = findEngine(preferred && join(home, preferred), { platform, home, env });
  return found && found.slice(home.length + 1);
};
const windows = (...versions: string[]) =>
  versions.map((version) => `PF/Blender Foundation/Blender ${version}/blender.exe`);
const MAC = 'Applications/Blender.app/Contents';

test.each([
  ['the newest that suits', windows('3.6', '4.2', '5.1'), 'PF/Blender Foundation/Blender 5.1/blender.exe'],
  ['too new', windows('6.0'), null],
  ['without a version', ['PF86/Steam/steamapps/common/Blender/blender.exe'], null],
  [
    "for all users before one user's own",
    [...windows('4.2'), `${PROGRAMS}/Blender 5.1/blender.exe`],
    'PF/Blender Foundation/Blender 4.2/blender.exe',
  ],
])('%s', (_name, files, found) => {
  expect(find(files)).toBe(found);
});

test("a Mac's version stands in the bundle", () => {
  expect(find([`${MAC}/Info.plist`, `${MAC}/MacOS/Blender`], 'darwin')).toBe(`${MAC}/MacOS/Blender`);
});

test('on Linux a downloaded engine is found once it is complete', () => {
  const exe = '.cache/engine/blender-4.3.2/blender';
  expect(find([exe], 'linux')).toBe(null);
  expect(find([exe, '.cache/engine/.ready'], 'linux')).toBe(exe);
});

test("the owner's choice comes first when it is a file", () => {
  const old = 'old/blender.exe';
  expect(find([...windows('5.1'), old], 'win32', old)).toBe(old);
  expect(find([...windows('5.1'), old], 'win32', 'old')).toMatch(/5\.1/);
  expect(find(windows('5.1'), 'win32', old)).toMatch(/5\.1/);
});
