import { cpSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Log } from '../../base/back/context.js';
import { isFile } from '../../base/back/is_file.js';
import { moveOver } from '../../base/back/whole_file.js';
import { renamed } from '../../base/core/task_name.js';
import { MARK, texts } from '../core/portable.js';
import type { Rec } from '../core/records.js';
import { ARRIVING } from './folder_scan.js';

const MODEL = new RegExp(`^${MARK}docs/Models/([^/]+)`);

/** Of a model that two computers changed, each version keeps its own files: most of them have the same names. */
export interface OwnFiles {
  /** This computer's version, with its files in a folder of their own. */
  take(result: Rec): Rec;
  /** Another record of this computer's version goes along with its files. */
  follow(record: Rec): Rec;
  /** Once both are saved: what only this computer had goes out of the old folder, which is the other's now. */
  leave(): void;
}

export function ownFiles(docs: string, isShared: (key: string) => boolean, log: Log): OwnFiles {
  const models = join(docs, 'Models');
  const copies = new Map<string, string>();

  const moved = (record: Rec): Rec =>
    texts(record, (text) => {
      const copied = copies.get(MODEL.exec(text)?.[1] ?? '');
      return copied ? text.replace(MODEL, () => `${MARK}docs/Models/${copied}`) : text;
    }) as Rec;

  /** Whether it names a file that no other computer has. */
  function isOwn(record: Rec): boolean {
    let found = false;
    texts(record, (text) => {
      const copied = copies.get(MODEL.exec(text)?.[1] ?? '');
      const name = text.replace(MODEL, '');
      found ||= copied !== undefined && !isShared(text.slice(1)) && isFile(join(models, copied, name));
      return text;
    });
    return found;
  }

  function copy(folder: string): void {
    const name = renamed(folder);
    const part = join(models, `${ARRIVING}${name}`);
    try {
      cpSync(join(models, folder), part, { recursive: true, preserveTimestamps: true });
      moveOver(part, join(models, name));
      copies.set(folder, name);
    } catch (error) {
      // Its files haven't come yet, or the disk is full: then both are kept in the old folder.
      rmSync(part, { recursive: true, force: true });
      log('sync own files', error);
    }
  }

  function clear(folder: string, copied: string): void {
    for (const name of readdirSync(join(models, folder), { recursive: true, encoding: 'utf8' })) {
      const key = `docs/Models/${folder}/${name.replaceAll('\\', '/')}`.normalize('NFC');
      if (!isShared(key) && isFile(join(models, copied, name))) rmSync(join(models, folder, name));
    }
  }

  return {
    take(result) {
      texts(result, (text) => {
        const folder = MODEL.exec(text)?.[1];
        if (folder && !copies.has(folder)) copy(folder);
        return text;
      });
      return moved(result);
    },
    follow: (record) => (copies.size > 0 && isOwn(record) ? moved(record) : record),
    leave() {
      for (const [folder, copied] of copies)
        try {
          clear(folder, copied);
        } catch (error) {
          log('sync own files', error);
        }
    },
  };
}
