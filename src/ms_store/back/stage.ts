import { rmSync } from 'node:fs';
import { copyFile, cp, mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { PATIENT, whileHeld } from '../../base/back/copy_out.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields } from '../../base/core/read.js';
import type { Result } from '../../base/core/result.js';
import { UNSAVED_MODELS } from '../../editor/core/data.js';
import { OFFICE, OFFICE_BACKUP } from '../../office/core/data.js';
import { LOCAL_STATE, VAULT } from '../../shell/core/data.js';
import type { ImportProgress } from '../core/channels.js';
import { FILES, PHOTOS } from '../core/import_files.js';
import { check, READY, STAGE } from './import_offer.js';
import { unfinishedCopies } from './unfinished_copies.js';
import { statWithoutLinks, readChecked } from './read_checked.js';

const REPORT_EVERY = 150;

interface Copy {
  /** The data folder of the downloaded Pelmora. It is never changed. */
  oldDir: string | null;
  newDir: string;
  now: number;
  onProgress: (progress: ImportProgress) => void;
}

interface Lists {
  copied: string[];
  /** What wasn't copied, and why. */
  skipped: string[];
}

/**
 * Stages the office of the downloaded Pelmora: copies it into the folder `.import-staged`, from which the next start
 * imports it. The folder has a temporary name until the copy is complete, so half a copy is never imported.
 */
export async function stage({
  oldDir,
  newDir,
  now,
  onProgress,
}: Copy): Promise<Result<Lists> & { running?: true }> {
  const offer = await check(oldDir, newDir, true);
  if (!offer.offer || !oldDir)
    return { ok: false, error: "There's no office from the downloaded Pelmora to bring over." };
  if (offer.running)
    return {
      ok: false,
      running: true,
      error:
        'The downloaded Pelmora is still open. Close it first (right-click its icon next to the clock, then Quit), then try again.',
    };

  const temporary = join(newDir, `.import-tmp-${now}`);
  const lists: Lists = { copied: [], skipped: [] };
  try {
    for (const left of unfinishedCopies(newDir))
      await rm(left, { recursive: true, force: true }).catch(() => {});
    await mkdir(temporary, { recursive: true });
    await copyFiles(oldDir, temporary, lists);
    await copyPhotos(join(oldDir, PHOTOS.folder), join(temporary, PHOTOS.folder), lists, onProgress);
    await copyUnsaved(join(oldDir, UNSAVED_MODELS), join(temporary, UNSAVED_MODELS), lists);
    await writeFile(join(temporary, READY), JSON.stringify({ v: 1, at: now, from: oldDir, ...lists }));
    const staged = join(newDir, STAGE);
    await rm(staged, { recursive: true, force: true });
    await whileHeld(() => rename(temporary, staged), PATIENT);
    return { ok: true, ...lists };
  } catch (error) {
    await rm(temporary, { recursive: true, force: true }).catch(() => {});
    return {
      ok: false,
      error:
        error instanceof PlainError
          ? error.message
          : "Pelmora couldn't copy your office. Check there's free disk space, then try again.",
    };
  }
}

export function unstage(dir: string): void {
  const staged = join(dir, STAGE);
  // Delete this file first. Without it, the staged office is ignored, even if another program has locked the rest.
  rmSync(join(staged, READY), { force: true });
  rmSync(staged, { recursive: true, force: true });
}

async function copyFiles(oldDir: string, target: string, { copied, skipped }: Lists): Promise<void> {
  const texts = new Map<string, string>();
  for (const rule of FILES) {
    const read = await readChecked(join(oldDir, rule.name), rule);
    if (read.state === 'fine') texts.set(rule.name, read.text);
    if (read.state === 'bad') skipped.push(`${rule.name}: ${read.reason}`);
  }
  const office = texts.get(OFFICE.name) ?? texts.get(OFFICE_BACKUP.name);
  if (!office)
    throw new PlainError("The office in the downloaded Pelmora couldn't be read, so nothing was copied.");
  texts.set(OFFICE.name, office);
  const hasKeys = texts.has(VAULT.name);
  if (!hasKeys || !texts.has(LOCAL_STATE.name))
    for (const { name, group } of FILES)
      // If no keys were saved, nothing is missing.
      if (group === 'keys' && texts.delete(name) && hasKeys)
        skipped.push(`${name}: kept back (the saved keys need vault.json and Local State together)`);
  for (const [name, text] of texts) {
    await writeFile(join(target, name), text);
    copied.push(name);
  }
}

/** Copies the models whose changes the owner hasn't saved yet. */
async function copyUnsaved(from: string, to: string, { copied }: Lists): Promise<void> {
  if (!(await statWithoutLinks(from))?.isDirectory()) return;
  const filter = async (path: string) => !(await statWithoutLinks(path))?.isSymbolicLink();
  await whileHeld(() => cp(from, to, { recursive: true, filter }));
  copied.push(UNSAVED_MODELS);
}

async function copyPhotos(
  from: string,
  to: string,
  { copied, skipped }: Lists,
  onProgress: Copy['onProgress'],
): Promise<void> {
  const folder = await statWithoutLinks(from);
  if (!folder) return;
  if (!folder.isDirectory()) {
    skipped.push(`${PHOTOS.folder}: not a plain folder (a link or junction), not copied`);
    return;
  }
  // List the photos first, so that the progress has a total.
  const photos = await listPhotos(from, skipped);
  if (photos.length === 0) return;
  const progress = {
    done: 0,
    total: photos.length,
    bytes: 0,
    totalBytes: photos.reduce((sum, { size }) => sum + size, 0),
  };
  const report = () => {
    try {
      onProgress({ ...progress });
    } catch {
      // The page may be closed by now. The copy goes on.
    }
  };
  await mkdir(to, { recursive: true });
  report();
  let reported = performance.now();
  let unread = 0;
  for (const { name, size } of photos) {
    try {
      await whileHeld(() => copyFile(join(from, name), join(to, name)));
    } catch (error) {
      if (fields(error).code === 'ENOSPC') throw error;
      // Skip this photo. An antivirus program or a bad spot on the disk may block it forever.
      await rm(join(to, name), { force: true });
      skipped.push(`${PHOTOS.folder}/${name}: can't be read`);
      unread++;
    }
    progress.done++;
    progress.bytes += size;
    if (progress.done < progress.total && performance.now() - reported < REPORT_EVERY) continue;
    reported = performance.now();
    report();
  }
  copied.push(`${PHOTOS.folder} (${photos.length - unread})`);
}

async function listPhotos(from: string, skipped: string[]): Promise<{ name: string; size: number }[]> {
  const photos: { name: string; size: number }[] = [];
  let bytes = 0;
  for (const name of await readdir(from).catch(() => [])) {
    const label = `${PHOTOS.folder}/${name.slice(0, 80)}`;
    if (!PHOTOS.name.test(name)) {
      // System files such as Thumbs.db aren't worth mentioning.
      if (/\.(?:png|jpe?g)$/i.test(name)) skipped.push(`${label}: not a Library photo`);
      continue;
    }
    if (photos.length >= PHOTOS.most) {
      skipped.push(`${PHOTOS.folder}: more than ${PHOTOS.most} photos`);
      break;
    }
    const about = await statWithoutLinks(join(from, name));
    if (!about) continue;
    if (!about.isFile() || about.size === 0 || about.size > PHOTOS.largest) {
      skipped.push(`${label}: not a plain photo file`);
      continue;
    }
    if (bytes + about.size > PHOTOS.mostBytes) {
      skipped.push(`${PHOTOS.folder}: over 4096 MB`);
      break;
    }
    bytes += about.size;
    photos.push({ name, size: about.size });
  }
  return photos;
}
