import { execFile } from 'node:child_process';
import { existsSync, mkdirSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { PATIENT, whileHeld } from '../../base/back/copy_out.js';
import { PLAT } from '../../base/back/platform.js';
import { PlainError } from '../../base/core/plain_error.js';

const MINUTE = 60_000;
const NOT_UNPACKED = "Couldn't unpack the 3D engine.";
export const WRONG_PACKAGE = "The 3D engine package didn't look right. Try again.";

async function run(program: string, args: string[], minutes = 30, cwd?: string): Promise<void> {
  await promisify(execFile)(program, args, { cwd, timeout: minutes * MINUTE, windowsHide: true });
}

/** The archive and the folder lie side by side. */
export async function unzipTo(archive: string, folder: string, platform = PLAT): Promise<void> {
  const place = dirname(archive);
  const [zip, into] = [basename(archive), basename(folder)];
  const tar = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'tar.exe');
  const ways =
    platform === 'win32'
      ? [
          // By relative names: it can't read paths with letters that this Windows' old code page lacks.
          ...(existsSync(tar) ? [() => run(tar, ['-xf', zip, '-C', into], 30, place)] : []),
          () => expand(archive, folder),
        ]
      : [
          () => run('unzip', ['-q', '-o', archive, '-d', folder]),
          () => run('python3', ['-m', 'zipfile', '-e', archive, folder]),
        ];
  await firstThatWorks(ways, NOT_UNPACKED);
}

/** Linux's archive. tar needs the program xz for it, which a bare system lacks. */
export async function untarTo(archive: string, folder: string): Promise<void> {
  const ways = [
    () => run('tar', ['-xJf', archive, '-C', folder, '--no-same-owner']),
    () => run('python3', ['-m', 'tarfile', '-e', archive, folder]),
  ];
  await firstThatWorks(
    ways,
    `${NOT_UNPACKED} Check that the disk has room and that the programs tar and xz are installed, then try again.`,
  );
}

async function firstThatWorks(ways: (() => Promise<void>)[], otherwise: string): Promise<void> {
  let cause: unknown;
  for (const way of ways) {
    try {
      return await way();
    } catch (error) {
      cause = error;
    }
  }
  throw new PlainError(otherwise, { cause });
}

/** PowerShell unpacks only what is called ".zip". */
async function expand(archive: string, folder: string): Promise<void> {
  const quoted = (path: string) => `'${path.replaceAll("'", "''")}'`;
  const named = `${archive}.zip`;
  await whileHeld(() => rename(archive, named), PATIENT);
  try {
    const command = `Expand-Archive -LiteralPath ${quoted(named)} -DestinationPath ${quoted(folder)} -Force`;
    await run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', command]);
  } finally {
    await whileHeld(() => rename(named, archive), PATIENT);
  }
}

/** Copies the application out of a Mac's disk image, its signature intact. */
export async function unpackDmg(image: string, unpack: string, folder: string, app: string): Promise<void> {
  const mount = join(unpack, 'mnt');
  for (const dir of [mount, join(unpack, folder)]) mkdirSync(dir, { recursive: true });
  const hdiutil = '/usr/bin/hdiutil';
  try {
    const quiet = ['-nobrowse', '-readonly', '-noautoopen'];
    await run(hdiutil, ['attach', ...quiet, '-mountpoint', mount, image], 10);
  } catch (cause) {
    throw new PlainError("Couldn't open the 3D engine's disk image. Restart your Mac, then try again.", {
      cause,
    });
  }
  try {
    if (!existsSync(join(mount, app))) throw new PlainError(WRONG_PACKAGE);
    await run('/usr/bin/ditto', [join(mount, app), join(unpack, folder, app)]).catch((cause: unknown) => {
      throw new PlainError(NOT_UNPACKED, { cause });
    });
  } finally {
    await run(hdiutil, ['detach', mount, '-force'], 2).catch(() => {});
  }
}
