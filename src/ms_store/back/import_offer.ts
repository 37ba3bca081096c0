import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join, resolve, sep } from 'node:path';
import type { DataFile } from '../../base/core/data_file.js';
import { fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { OFFICE, OFFICE_BACKUP } from '../../office/core/data.js';
import { VAULT } from '../../shell/core/data.js';
import type { ImportOffer } from '../core/channels.js';
import { heldIn } from '../../sync/back/api.js';
import { FILES, PHOTOS } from '../core/import_files.js';
import { statWithoutLinks, readChecked } from './read_checked.js';

export const STAGE = '.import-staged';
export const READY = 'ready.json';
/** Exists once the owner has answered the offer, so that they aren't asked again. */
export const MARK = 'store_import.json';
/** The desktop host keeps this file in the data folder while Pelmora runs. */
const RUNNING = 'lockfile';

/** Checks whether there is an office of the downloaded Pelmora to import. Doesn't change anything. */
export async function check(oldDir: string | null, newDir: string, force: boolean): Promise<ImportOffer> {
  const noOffer = (reason: string): ImportOffer => ({ offer: false, reason });
  if (!oldDir || overlap(oldDir, newDir)) return noOffer('no other data folder');
  if (!force && (await hasAnswered(newDir))) return noOffer('already answered');
  if (existsSync(join(newDir, STAGE, READY))) return noOffer('waiting for a restart');
  const office = (await readOffice(oldDir, OFFICE)) ?? (await readOffice(oldDir, OFFICE_BACKUP));
  if (!office) return noOffer('no office in the downloaded version');
  const lost = heldIn(
    newDir,
    FILES.filter(({ name }) => existsSync(join(oldDir, name))),
  );
  const replaces = lost.length > 0 || (await isSetUp(newDir));
  if (!force && replaces) return noOffer('this office is already in use');
  return {
    offer: true,
    replaces,
    lost,
    running: existsSync(join(oldDir, RUNNING)),
    found: {
      business: text(fields(fields(office.settings).biz).name).slice(0, 60),
      results: list(office.inbox).length,
      schedules: list(office.schedules).length,
      keys: existsSync(join(oldDir, VAULT.name)),
      photos: await countPhotos(join(oldDir, PHOTOS.folder)),
    },
  };
}

/** Called when the owner wants an empty office instead. They aren't asked again. */
export function decline(newDir: string, now: number): boolean {
  try {
    mkdirSync(newDir, { recursive: true });
    writeFileSync(join(newDir, MARK), JSON.stringify({ declined: now }));
    return true;
  } catch {
    return false;
  }
}

function overlap(a: string, b: string): boolean {
  const [first, second] = [a, b].map((dir) => resolve(dir).toLowerCase() + sep);
  return first!.startsWith(second!) || second!.startsWith(first!);
}

async function hasAnswered(dir: string): Promise<boolean> {
  const mark = await readChecked(join(dir, MARK), OFFICE);
  return mark.state === 'fine' && Boolean(fields(mark.content).done || fields(mark.content).declined);
}

async function readOffice(dir: string, rule: DataFile): Promise<Fields | null> {
  const state = await readChecked(join(dir, rule.name), rule);
  return state.state === 'fine' ? fields(state.content) : null;
}

/** A damaged office counts as set up, because Pelmora can still recover it. An import would replace it. */
async function isSetUp(dir: string): Promise<boolean> {
  const state = await readChecked(join(dir, OFFICE.name), OFFICE);
  if (state.state !== 'fine') return state.state !== 'missing';
  return fields(fields(state.content).settings).setupDone === true;
}

async function countPhotos(folder: string): Promise<number> {
  if (!(await statWithoutLinks(folder))?.isDirectory()) return 0;
  const names = await readdir(folder).catch(() => []);
  return names.filter((name) => PHOTOS.name.test(name)).length;
}
