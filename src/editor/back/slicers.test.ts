import { posix, win32 } from 'node:path';
import { expect, test } from 'vitest';
import { detectSlicers, type SlicerIO } from './slicers.js';

const PF = 'C:\\Program Files';
/** A fake Windows computer with these files. `reg` has the output of reg.exe, by the end of the key. */
function windows(files: string[], reg: Record<string, string> = {}): SlicerIO & { read: string[] } {
  const read: string[] = [];
  return {
    platform: 'win32',
    path: win32,
    env: { ProgramFiles: PF, ProgramW6432: PF, LOCALAPPDATA: 'relative' },
    isFile: (path) => files.some((file) => file.toLowerCase() === path.toLowerCase()),
    listDirs: (path) => [
      ...new Set(
        files
          .filter((file) => file.startsWith(`${path}\\`))
          .map((file) => file.slice(path.length + 1).split('\\'))
          .filter((parts) => parts.length > 1)
          .map(([name]) => name!),
      ),
    ],
    reg: async (key) => {
      read.push(key);
      return Object.entries(reg).find(([end]) => key.endsWith(end))?.[1] ?? '';
    },
    read,
  };
}
const found = async (io: SlicerIO) => (await detectSlicers(io)).map(({ id, exe, how }) => [id, exe, how]);

test('the newest version is found in program folders, even one folder deeper', async () => {
  const cura = (version: string) => `${PF}\\UltiMaker Cura ${version}\\UltiMaker-Cura.exe`;
  const creality = `${PF}\\Creality\\Creality Print 5.1\\CrealityPrint.exe`;
  const io = windows([creality, cura('5.7.2'), cura('5.10.0'), cura('5.8.1'), `${PF}\\Cura notes\\Cura.exe`]);
  expect(await found(io)).toEqual([
    ['cura', cura('5.10.0'), 'folder'],
    ['creality', creality, 'folder'],
  ]);
});

test('other slicers are found in the registry, whatever the language of Windows', async () => {
  const at = (name: string) => `D:\\Tools\\${name}`;
  const io = windows([at('prusa-slicer.exe'), at('Lychee.exe'), at('orca-slicer.exe'), at('evil.exe')], {
    'App Paths': `HKEY_LOCAL_MACHINE\\x\\App Paths\\PRUSA-SLICER.exe\r\n    (Standard)    REG_SZ    "${at('prusa-slicer.exe')}"\r\n`,
    Uninstall: [
      'HKEY_LOCAL_MACHINE\\x\\{1}',
      '    DisplayName    REG_SZ    Lychee Slicer 5',
      `    DisplayIcon    REG_EXPAND_SZ    ${at('icon.ico')},0`,
      '    InstallLocation    REG_SZ    D:\\Tools',
      'HKEY_LOCAL_MACHINE\\x\\{2}',
      '    DisplayName    REG_SZ    OrcaSlicer',
      `    DisplayIcon    REG_SZ    "${at('orca-slicer.exe')}",-1`,
      'HKEY_LOCAL_MACHINE\\x\\{3}',
      '    DisplayName    REG_SZ    CHITUBOX',
      `    DisplayIcon    REG_SZ    ${at('evil.exe')}`,
    ].join('\r\n'),
  });
  expect(await found(io)).toEqual([
    ['orca', at('orca-slicer.exe'), 'registry'],
    ['prusa', at('prusa-slicer.exe'), 'registry'],
    ['lychee', at('Lychee.exe'), 'registry'],
  ]);
});

test('on a Mac, slicers are found in Applications or by Spotlight', async () => {
  const io: SlicerIO = {
    platform: 'darwin',
    path: posix,
    env: {},
    home: '/Users/a',
    isFile: (path) => !path.includes('Bambu'),
    listDirs: (path) =>
      path === '/Applications'
        ? ['PrusaSlicer.app', 'BambuStudio.app', 'Creality Print.app', 'Creality Scan.app', 'Notes.app']
        : [],
    bundleExe: (app) => ({ exe: `${app}/Contents/MacOS/x` }),
    apps: async () => ['/x/Outer.app/OrcaSlicer.app', '/Volumes/b/UltiMaker Cura.app', '/y/PrusaSlicer.app'],
  };
  expect(await found(io)).toEqual([
    ['prusa', '/Applications/PrusaSlicer.app/Contents/MacOS/x', 'folder'],
    ['cura', '/Volumes/b/UltiMaker Cura.app/Contents/MacOS/x', 'spotlight'],
    ['creality', '/Applications/Creality Print.app/Contents/MacOS/x', 'folder'],
  ]);
});

test('on Linux, slicers are found on the PATH, as an AppImage or as a Flatpak', async () => {
  const home = '/home/a';
  const files = [
    '/usr/bin/prusa-slicer',
    '/snap/bin/cura',
    '/var/lib/flatpak/exports/bin/com.prusa3d.PrusaSlicer',
    `${home}/.local/share/flatpak/exports/bin/com.bambulab.BambuStudio`,
    `${home}/Downloads/OrcaSlicer_Linux_V2.2.0.AppImage`,
    `${home}/Downloads/OrcaSlicer_Linux_V2.10.0.AppImage`,
    `${home}/Downloads/Orca notes.txt`,
  ];
  const io: SlicerIO = {
    platform: 'linux',
    path: posix,
    env: { PATH: 'bin:/usr/bin:/snap/bin' },
    home,
    isFile: (path) => files.includes(path),
    listDirs: () => [],
    listPrograms: (dir) => files.filter((file) => posix.dirname(file) === dir).map((f) => posix.basename(f)),
  };
  expect(await found(io)).toEqual([
    ['bambu', files[3], 'flatpak'],
    ['orca', files[5], 'folder'],
    ['prusa', files[0], 'path'],
    ['cura', files[1], 'path'],
  ]);
});
