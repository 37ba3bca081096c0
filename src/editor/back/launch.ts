import { spawn } from 'node:child_process';
import { basename, dirname, isAbsolute } from 'node:path';
import { isFile } from '../../base/back/is_file.js';
import { isMac } from '../../base/back/platform.js';
import { PlainError } from '../../base/core/plain_error.js';
import { inSlicerDir, PRINTABLE } from './handoff_files.js';
import type { FoundSlicer } from './slicers.js';

const UNSAFE = /["\0\r\n]/;

/** Opens a print file in a detected slicer. The slicer keeps running when Pelmora quits. */
export async function launchSlicer(slicer: FoundSlicer, file: string, platform?: string): Promise<void> {
  const path = inSlicerDir(file);
  if (!slicer.exe || !path || !PRINTABLE.test(path) || UNSAFE.test(path) || !isFile(path))
    throw new PlainError("That model file can't be opened.");
  const { name, exe, app = '' } = slicer;
  const sorry = `${name} couldn't be started. Open the file from ${name} instead (File > Import).`;
  const mac = isMac(platform);
  if (mac && (!/\.app$/i.test(app) || !isAbsolute(app) || UNSAFE.test(app))) throw new PlainError(sorry);
  const [program, args] = mac
    ? // `open` gives the file to a running slicer instead of starting a second one.
      ['/usr/bin/open', ['-a', app, path]]
    : slicer.how === 'flatpak'
      ? // A Flatpak can only read the files that are forwarded to it.
        ['flatpak', ['run', '--file-forwarding', basename(exe), '@@', path, '@@']]
      : [exe, [path]];
  await new Promise<void>((resolve, reject) => {
    const timer = setTimeout(resolve, 3000);
    const child = spawn(program, args, { cwd: dirname(path), detached: true, stdio: 'ignore' });
    child.on('spawn', () => {
      clearTimeout(timer);
      child.unref();
      resolve();
    });
    child.on('error', (cause) => {
      clearTimeout(timer);
      reject(new PlainError(sorry, { cause }));
    });
  });
}
