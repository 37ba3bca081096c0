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

/** Unpacks a zip archive. `archive` and `folder` must be in the same parent folder. */
export async function unzipTo(archive: string, folder: string, platform = PLAT): Promise<void> {
  const parent = dirname(archive);
  const [zip, into] = [basename(archive), basename(folder)];
  const tar = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'tar.exe');
  const ways =
    platform === 'win32'
      ? [
          // tar.exe can't read paths with letters that the system's code page lacks, so it gets relative names.
          ...(existsSync(tar) ? [() => run(tar, ['-xf', zip, '-C', into], 30, parent)] : []),
          () => expandWithPowerShell(archive, folder),
        ]
      : [
          () => run('unzip', ['-q', '-o', archive, '-d', folder]),
          () => run('python3', ['-m', 'zipfile', '-e', archive, folder]),
        ];
  await firstThatWorks(ways, NOT_UNPACKED);
}

/**
 * Unpacks the .tar.xz archive for Linux. tar needs the program xz, which a minimal system lacks. Python can unpack the
 * archive without it.
 */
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

async function firstThatWorks(ways: (() => Promise<void>)[], message: string): Promise<void> {
  let cause: unknown;
  for (const way of ways) {
    try {
      return await way();
    } catch (error) {
      cause = error;
    }
  }
  throw new PlainError(message, { cause });
}

/**
 * Unpacks a zip archive with PowerShell. This only works with names that end in ".zip", so the archive is renamed for
 * a moment.
 */
async function expandWithPowerShell(archive: string, folder: string): Promise<void> {
  const quoted = (path: string) => `'${path.replaceAll("'", "''")}'`;
  const zipPath = `${archive}.zip`;
  await whileHeld(() => rename(archive, zipPath), PATIENT);
  try {
    const command = `Expand-Archive -LiteralPath ${quoted(zipPath)} -DestinationPath ${quoted(folder)} -Force`;
    await run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', command]);
  } finally {
    await whileHeld(() => rename(zipPath, archive), PATIENT);
  }
}

/** Copies the app out of a macOS disk image. `ditto` keeps its signature intact. */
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
