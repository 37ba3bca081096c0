import { execFile } from 'node:child_process';
import { existsSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { PLAT } from '../../base/back/platform.js';
import { PlainError } from '../../base/core/plain_error.js';

const MINUTE = 60_000;
const NOT_UNPACKED = "Couldn't unpack the 3D engine.";
export const WRONG_PACKAGE = "The 3D engine package didn't look right. Try again.";

async function run(program: string, args: string[], minutes = 30): Promise<void> {
  await promisify(execFile)(program, args, { timeout: minutes * MINUTE, windowsHide: true });
}

export async function unzipTo(archive: string, folder: string, platform = PLAT): Promise<void> {
  const quoted = (path: string) => `'${path.replaceAll("'", "''")}'`;
  const tar = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'tar.exe');
  const ways: [string, string[]][] =
    platform === 'win32'
      ? [
          ...(existsSync(tar) ? [[tar, ['-xf', archive, '-C', folder]] as [string, string[]]] : []),
          [
            'powershell.exe',
            [
              '-NoProfile',
              '-NonInteractive',
              '-Command',
              `Expand-Archive -LiteralPath ${quoted(archive)} -DestinationPath ${quoted(folder)} -Force`,
            ],
          ],
        ]
      : [
          ['unzip', ['-q', '-o', archive, '-d', folder]],
          ['python3', ['-m', 'zipfile', '-e', archive, folder]],
        ];
  let cause: unknown;
  for (const [program, args] of ways) {
    try {
      return await run(program, args);
    } catch (error) {
      cause = error;
    }
  }
  throw new PlainError(NOT_UNPACKED, { cause });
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
