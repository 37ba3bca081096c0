import { cpSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { isFile } from '../../base/back/is_file.js';
import { renamed } from '../../base/core/task_name.js';
import { MARK, texts } from '../core/portable.js';
import type { Rec } from '../core/records.js';
import { ARRIVING } from './folder_scan.js';

const MODEL = new RegExp(`^${MARK}docs/Models/([^/]+)`);

export interface OwnFiles {
  /** The result with its files in folders of their own. */
  result: Rec;
  /** Once it is saved: takes what only this computer had out of the old folders, which are the other's now. */
  leave(): void;
}

/** Of a model that two computers changed, each version keeps its own files: most of them have the same names. */
export function withOwnFiles(result: Rec, docs: string, isShared: (key: string) => boolean): OwnFiles {
  const models = join(docs, 'Models');
  const copies = new Map<string, string>();
  const own = texts(result, (text) => {
    const folder = MODEL.exec(text)?.[1];
    if (!folder) return text;
    if (!copies.has(folder)) copies.set(folder, copy(models, folder));
    return text.replace(folder, () => copies.get(folder)!);
  });
  return {
    result: own as Rec,
    leave() {
      for (const [folder, copied] of copies)
        for (const name of copied === folder
          ? []
          : readdirSync(join(models, folder), { recursive: true, encoding: 'utf8' })) {
          const key = `docs/Models/${folder}/${name.replaceAll('\\', '/')}`.normalize('NFC');
          if (!isShared(key) && isFile(join(models, copied, name)))
            rmSync(join(models, folder, name), { force: true });
        }
    },
  };
}

function copy(models: string, folder: string): string {
  const name = renamed(folder);
  const part = join(models, `${ARRIVING}${name}`);
  try {
    cpSync(join(models, folder), part, { recursive: true, preserveTimestamps: true });
    renameSync(part, join(models, name));
    return name;
  } catch {
    // Its files haven't come yet, or the disk is full: then the exchange of files keeps both under the old name.
    rmSync(part, { recursive: true, force: true });
    return folder;
  }
}
