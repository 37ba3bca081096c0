import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import type { PickedFolder } from '../core/channels.js';
import { plainError } from './errors.js';
import type { PhotoBatch } from './makers.js';
import { listFolder } from './pictures.js';

const BATCH_MAX = 200;
const KEPT_MS = 6 * 60 * 60_000;

/** The folders that the owner has picked. The page only gets a token for each, not its path. */
export class PickedFolders {
  private readonly picked = new Map<string, PhotoBatch & { at: number }>();

  constructor(private readonly now: () => number = Date.now) {}

  add(folder: string): PickedFolder {
    const { files, unusable } = listFolder(folder);
    if (files.length === 0) throw plainError('That folder has no PNG or JPG photos.');
    const at = this.now();
    for (const [token, other] of this.picked) if (at - other.at > KEPT_MS) this.picked.delete(token);
    const token = randomBytes(12).toString('hex');
    const name = basename(folder).slice(0, 60);
    const batch = files.slice(0, BATCH_MAX);
    this.picked.set(token, { name, files: batch, at });
    return { token, name, count: batch.length, more: files.length - batch.length, unusable };
  }

  find(token: unknown): PhotoBatch | null {
    const found = typeof token === 'string' ? this.picked.get(token) : undefined;
    return found ? { name: found.name, files: found.files.filter((file) => existsSync(file)) } : null;
  }
}
