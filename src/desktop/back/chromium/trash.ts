/*
 * Writes a note about the file's origin, then moves the file under the same free name; the note
 * comes first because it reserves that name.
 */
import { cp, mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { dayKey } from '../../../base/core/dates.js';

/** Moves a file or folder to the desktop's trash, in the layout that freedesktop.org defines. */
export async function moveToTrash(path: string, dataHome: string): Promise<void> {
  const from = resolve(path);
  const trash = join(dataHome, 'Trash');
  await mkdir(join(trash, 'files'), { recursive: true });
  await mkdir(join(trash, 'info'), { recursive: true });
  const now = new Date();
  const date = `${dayKey(now)}T${now.toTimeString().slice(0, 8)}`;
  const info = `[Trash Info]\nPath=${encodeURI(from)}\nDeletionDate=${date}\n`;
  for (let n = 1; ; n++) {
    const name = n === 1 ? basename(from) : `${basename(from)}.${n}`;
    const infoFile = join(trash, 'info', `${name}.trashinfo`);
    try {
      // `wx` fails if the note exists, so checking and claiming a name are one step. If `lamp.stl`
      // is taken, `lamp.stl.2` is tried next.
      await writeFile(infoFile, info, { flag: 'wx' });
    } catch (e) {
      if ((e as NodeJS.ErrnoException).code === 'EEXIST') continue;
      throw e;
    }
    const to = join(trash, 'files', name);
    try {
      await rename(from, to);
    } catch (e) {
      // A rename can't cross file systems, so EXDEV leads to copying and deleting instead. Other
      // errors remove the note, which would otherwise describe nothing.
      if ((e as NodeJS.ErrnoException).code !== 'EXDEV') {
        await rm(infoFile, { force: true });
        throw e;
      }
      await cp(from, to, { recursive: true });
      await rm(from, { recursive: true });
    }
    return;
  }
}
