import { execFile } from 'node:child_process';
import { accessSync, constants, readdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, posix, win32, type PlatformPath } from 'node:path';
import * as native from 'node:path';
import { isFile } from '../../base/back/is_file.js';
import { isMac, PLAT } from '../../base/back/platform.js';
import { bundleExe } from '../../base/back/plist.js';
import type { SlicerView } from '../core/channels.js';
import type { Form } from '../core/threemf.js';
import { APP_PATHS, parseReg, REG_ROOTS, unquote } from './registry.js';

interface Slicer extends SlicerView {
  /** Names of its program files without ".exe", separated by |. */
  programs: string;
  /** Matches the names of the folders that it is installed in. */
  folder: RegExp;
  /**
   * Matches its name in Windows' list of programs and that of its Mac bundle. Left out if `folder` matches them, too.
   */
  entry?: RegExp;
  /** Its Flatpak ids, separated by |. */
  flatpak?: string;
  /** The form of 3MF that it reads best. Left out means `ranges`, which no slicer splits into separate parts. */
  form?: Form;
}

const CURA = /^ulti ?maker ?cura/i;
const LYCHEE = /^(?:lychee ?slicer|mango3d)/i;

/** The slicers that Pelmora can open models in. It never opens them in any other program. */
export const SLICERS: readonly Slicer[] = [
  {
    id: 'bambu',
    name: 'Bambu Studio',
    prefers: '3mf',
    form: 'components',
    folder: /^bambu ?studio/i,
    programs: 'bambu-studio',
    flatpak: 'com.bambulab.BambuStudio',
  },
  {
    id: 'orca',
    name: 'OrcaSlicer',
    prefers: '3mf',
    form: 'components',
    folder: /^orca ?slicer/i,
    programs: 'orca-slicer|OrcaSlicer',
    flatpak: 'com.orcaslicer.OrcaSlicer|io.github.softfever.OrcaSlicer',
  },
  {
    id: 'prusa',
    name: 'PrusaSlicer',
    prefers: '3mf',
    folder: /^(?:prusa3d|prusa ?slicer)/i,
    entry: /^prusa ?slicer/i,
    programs: 'prusa-slicer|PrusaSlicer',
    flatpak: 'com.prusa3d.PrusaSlicer',
  },
  {
    id: 'cura',
    name: 'UltiMaker Cura',
    prefers: '3mf',
    form: 'components',
    folder: CURA,
    programs: 'UltiMaker-Cura|Ultimaker-Cura|Cura',
    flatpak: 'com.ultimaker.cura',
  },
  {
    id: 'creality',
    name: 'Creality Print',
    prefers: '3mf',
    form: 'components',
    folder: /^creality/i,
    entry: /^creality ?print/i,
    programs: 'CrealityPrint|Creality Print',
  },
  {
    id: 'lychee',
    name: 'Lychee Slicer',
    prefers: 'stl',
    folder: LYCHEE,
    entry: /^lychee/i,
    programs: 'LycheeSlicer|Lychee Slicer|Lychee',
  },
  {
    id: 'chitubox',
    name: 'CHITUBOX',
    prefers: 'stl',
    folder: /^chitubox/i,
    programs: 'CHITUBOX|CHITUBOX Basic|chitubox_basic',
  },
];
const programsOf = ({ programs }: Slicer) => programs.split('|').map((program) => `${program}.exe`);
const isProgramOf = (slicer: Slicer, file: string) =>
  programsOf(slicer).some((program) => program.toLowerCase() === file.toLowerCase());
/** Whether this is the name of the slicer itself. The same company may have other programs, such as Creality Scan. */
const isNamed = ({ entry, folder }: Slicer, program: string) => (entry ?? folder).test(program);

export interface FoundSlicer extends SlicerView {
  exe: string;
  how: 'folder' | 'registry' | 'spotlight' | 'path' | 'flatpak';
  /** The application bundle on a Mac. It is opened instead of `exe`. */
  app?: string;
}

/** Everything that detection reads from the computer, so that tests can replace it. */
export interface SlicerIO {
  platform: string;
  env: NodeJS.ProcessEnv;
  path: PlatformPath;
  isFile: (path: string) => boolean;
  listDirs: (path: string) => string[];
  /** Returns the names of the executable files in a folder. */
  listPrograms?: (path: string) => string[];
  reg?: (key: string) => Promise<string>;
  home?: string;
  bundleExe?: (app: string) => { exe: string } | null;
  apps?: () => Promise<string[]>;
}

export function slicerIO(): SlicerIO {
  return {
    platform: PLAT,
    env: process.env,
    path: native,
    isFile,
    listDirs,
    listPrograms,
    reg: (key) => {
      const system = win32.join(process.env.SystemRoot ?? 'C:\\Windows', 'System32');
      // reg.exe prints in the console's code page. Unless that is UTF-8, letters with accents are garbled.
      const command = `${system}\\chcp.com 65001 >nul & ${system}\\reg.exe query "${key}" /s`;
      return output(win32.join(system, 'cmd.exe'), ['/d', '/s', '/c', `"${command}"`]);
    },
    home: homedir(),
    bundleExe,
    apps: async () => {
      const query = "kMDItemContentType == 'com.apple.application-bundle'";
      return (await output('/usr/bin/mdfind', [query]))
        .split('\n')
        .map((line) => line.trim())
        .filter(Boolean);
    },
  };
}

/**
 * Lets detection read this computer. In development builds, PLM_TEST_SLICER_ROOT can name one folder to search
 * instead.
 */
export function slicersOf({ app }: { app: { packaged: boolean } }): SlicerIO {
  const io = slicerIO();
  const root = app.packaged ? undefined : process.env.PLM_TEST_SLICER_ROOT;
  return root ? { ...io, platform: 'test', env: { ProgramFiles: root }, reg: undefined } : io;
}

function listDirs(path: string): string[] {
  try {
    return readdirSync(path, { withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .map(({ name }) => name);
  } catch {
    return [];
  }
}

function listPrograms(path: string): string[] {
  const starts = (name: string) => {
    try {
      accessSync(join(path, name), constants.X_OK);
      return isFile(join(path, name));
    } catch {
      return false;
    }
  };
  try {
    return readdirSync(path).filter(starts);
  } catch {
    return [];
  }
}

/** Runs a program and returns what it printed, even if it failed. */
function output(program: string, args: string[]): Promise<string> {
  const limits = {
    timeout: 8000,
    maxBuffer: 32 * 1024 * 1024,
    windowsHide: true,
    windowsVerbatimArguments: true,
  };
  return new Promise((resolve) => {
    execFile(program, args, limits, (_error, printed) => resolve(printed ?? ''));
  });
}

const MAX_PATH = 400;
const byVersion = new Intl.Collator('en', { numeric: true, sensitivity: 'base' });
const newestFirst = (names: string[]) => names.toSorted((a, b) => byVersion.compare(b, a));

/** The slicers found so far. If a slicer is found in several places, the first one counts. */
class Found {
  private readonly slicers = new Map<string, FoundSlicer>();

  has(id: string): boolean {
    return this.slicers.has(id);
  }
  keep({ id, name, prefers }: Slicer, place: Omit<FoundSlicer, keyof SlicerView>): void {
    this.slicers.set(id, { id, name, prefers, ...place });
  }
  missing(): boolean {
    return this.slicers.size < SLICERS.length;
  }
  list(): FoundSlicer[] {
    return SLICERS.flatMap(({ id }) => this.slicers.get(id) ?? []);
  }
}

/** Finds the slicers on this computer, each in its newest version. */
export async function detectSlicers(io: SlicerIO = slicerIO()): Promise<FoundSlicer[]> {
  if (isMac(io.platform)) return detectMacSlicers(io);
  if (io.platform === 'linux') return detectLinuxSlicers(io);
  const found = new Found();
  const { path, env } = io;
  const attempt = (slicer: Slicer, exe: string, how: FoundSlicer['how']) => {
    if (found.has(slicer.id) || !exe || exe.length > MAX_PATH || !path.isAbsolute(exe)) return;
    if (isProgramOf(slicer, path.basename(exe)) && io.isFile(exe)) found.keep(slicer, { exe, how });
  };
  const { LOCALAPPDATA: localData } = env;
  const roots = [
    env.ProgramW6432,
    env.ProgramFiles,
    env['ProgramFiles(x86)'],
    localData && path.join(localData, 'Programs'),
  ];
  const folders = new Set(roots.filter((root) => root !== undefined && path.isAbsolute(root)) as string[]);
  for (const slicer of SLICERS)
    for (const root of folders)
      for (const name of newestFirst(io.listDirs(root).filter((dir) => slicer.folder.test(dir)))) {
        const folder = path.join(root, name);
        const inside = newestFirst(io.listDirs(folder)).slice(0, 40);
        for (const dir of [folder, ...inside.map((sub) => path.join(folder, sub))])
          for (const program of programsOf(slicer)) attempt(slicer, path.join(dir, program), 'folder');
      }
  if (io.platform !== 'win32' || !io.reg || !found.missing()) return found.list();

  const read = async (key: string) => parseReg(await io.reg!(key).catch(() => ''));
  for (const key of APP_PATHS)
    for (const { key: name, values } of await read(key)) {
      const program = name.slice(name.lastIndexOf('\\') + 1);
      for (const slicer of SLICERS.filter((known) => isProgramOf(known, program)))
        attempt(slicer, unquote(values.get('')), 'registry');
    }
  for (const key of REG_ROOTS)
    for (const { values } of await read(key)) {
      const slicer = SLICERS.find((known) => isNamed(known, values.get('DisplayName') ?? ''));
      if (!slicer) continue;
      attempt(slicer, unquote(values.get('DisplayIcon')), 'registry');
      const place = unquote(values.get('InstallLocation'));
      if (path.isAbsolute(place))
        for (const program of programsOf(slicer)) attempt(slicer, path.join(place, program), 'registry');
    }
  return found.list();
}

export async function detectMacSlicers(io: SlicerIO = slicerIO()): Promise<FoundSlicer[]> {
  const found = new Found();
  const attempt = (slicer: Slicer, app: string, how: FoundSlicer['how']) => {
    if (found.has(slicer.id) || app.length > MAX_PATH || !posix.isAbsolute(app)) return;
    if (!/\.app$/i.test(app) || /\.app\//i.test(app)) return;
    if (!isNamed(slicer, posix.basename(app).slice(0, -4))) return;
    const exe = io.bundleExe?.(app)?.exe;
    if (exe && io.isFile(exe)) found.keep(slicer, { exe, how, app });
  };
  const roots = ['/Applications', ...(io.home ? [posix.join(io.home, 'Applications')] : [])];
  for (const slicer of SLICERS)
    for (const root of roots)
      for (const name of newestFirst(io.listDirs(root))) attempt(slicer, posix.join(root, name), 'folder');
  if (!found.missing() || !io.apps) return found.list();
  for (const app of (await io.apps().catch(() => [])).slice(0, 5000))
    for (const slicer of SLICERS) attempt(slicer, app, 'spotlight');
  return found.list();
}

/** Finds slicers that were installed as packages or Flatpaks, or downloaded as an AppImage. */
function detectLinuxSlicers({ env, home, isFile: has, listPrograms: programsIn }: SlicerIO): FoundSlicer[] {
  const found = new Found();
  const attempt = (slicer: Slicer, exe: string, how: FoundSlicer['how']) => {
    if (!found.has(slicer.id) && exe.length <= MAX_PATH && has(exe)) found.keep(slicer, { exe, how });
  };
  const inHome = (...names: string[]) => (home ? names.map((name) => posix.join(home, name)) : []);
  const path = (env.PATH ?? '').split(':').filter((dir) => posix.isAbsolute(dir));
  const exports = [...inHome('.local/share/flatpak'), '/var/lib/flatpak'].map((dir) => `${dir}/exports/bin`);
  const single = [...inHome('Applications', 'AppImages', 'Downloads', 'Desktop'), '/opt'].flatMap((dir) =>
    newestFirst(programsIn?.(dir) ?? [])
      .filter((name) => /\.appimage$/i.test(name))
      .map((name) => ({ name: name.replace(/[-_]/g, ' '), exe: posix.join(dir, name) })),
  );
  for (const slicer of SLICERS) {
    const names = slicer.programs.split('|');
    for (const dir of path)
      for (const name of new Set([...names, ...names.map((one) => one.toLowerCase())]))
        attempt(slicer, posix.join(dir, name), 'path');
    for (const { name, exe } of single) if (isNamed(slicer, name)) attempt(slicer, exe, 'folder');
    for (const dir of exports)
      for (const id of slicer.flatpak?.split('|') ?? []) attempt(slicer, posix.join(dir, id), 'flatpak');
  }
  return found.list();
}
