import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { deserialize, serialize } from 'node:v8';
import { copyOut, flush, whileHeld } from '../../base/back/copy_out.js';
import { fields, list, text } from '../../base/core/read.js';
import type { UnsavedModel } from '../core/channels.js';
import { UNSAVED_MODELS } from '../core/data.js';
import type { EditOp } from '../core/edit_ops.js';

/** How many models with unsaved changes are kept after a crash. Older ones are deleted. */
const MAX_MODELS = 3;
const ID = /^[0-9a-f]{16}$/;
const NOTE_FILE = 'model.json';

interface SavedState {
  /** The project file of the newest snapshot. It doesn't have the changes `ops` yet. */
  blend: string;
  ops: EditOp[];
}

/**
 * Keeps the unsaved changes of open models, so that a crash or a power cut doesn't lose them. Each session has a
 * folder with its newest state. It lies in the data folder, because some computers empty the temporary folder when
 * they start. `model.json` names the other files and is written last, so after a power cut it describes either the
 * old state or the new one.
 */
export class UnsavedWork {
  private readonly writing = new Map<string, Promise<unknown>>();
  /** Ids of dropped sessions. If one is still being written, its files are removed afterwards. */
  private readonly dropped = new Set<string>();
  private nextOps = 0;

  constructor(private readonly root: () => string) {}

  /** Saves the newest state of a session. `blend` must not change afterwards, because it is copied only once. */
  async keep(
    id: string,
    blend: string,
    ops: readonly EditOp[],
    model: Pick<UnsavedModel, 'task' | 'uid'>,
  ): Promise<void> {
    this.dropped.delete(id);
    const before = this.writing.get(id) ?? Promise.resolve();
    const writing = before.catch(() => {}).then(() => this.write(id, blend, ops, model));
    this.writing.set(id, writing);
    await writing.finally(() => this.writing.get(id) === writing && this.writing.delete(id));
  }

  private async write(
    id: string,
    blend: string,
    ops: readonly EditOp[],
    model: Pick<UnsavedModel, 'task' | 'uid'>,
  ): Promise<void> {
    if (this.dropped.has(id)) return;
    const dir = join(this.root(), id);
    await mkdir(dir, { recursive: true, mode: 0o700 });
    const oldNames = await readdir(dir);
    const names = { blend: basename(blend), ops: `${this.nextOps++}.ops` };
    if (!oldNames.includes(names.blend)) {
      await copyOut(blend, join(dir, names.blend));
      await whileHeld(() => flush(join(dir, names.blend)));
    }
    await writeFile(join(dir, names.ops), serialize(ops), { flush: true });
    const note = join(dir, `${NOTE_FILE}.part`);
    await writeFile(note, JSON.stringify({ ...model, ...names, at: Date.now() }), { flush: true });
    await whileHeld(() => rename(note, join(dir, NOTE_FILE)));
    // Files that another program has open are removed the next time.
    for (const name of oldNames)
      if (name !== names.blend && name !== NOTE_FILE)
        await rm(join(dir, name), { force: true }).catch(() => {});
    if (this.dropped.has(id)) this.drop(id);
  }

  /** Removes the unsaved changes of a session. This is synchronous, because the application may be about to quit. */
  drop(id: string): void {
    if (!ID.test(id)) return;
    this.dropped.add(id);
    const dir = join(this.root(), id);
    try {
      rmSync(join(dir, NOTE_FILE), { force: true });
      rmSync(dir, { recursive: true, force: true });
    } catch {
      // Another program has a file open. Without model.json, `leftovers` removes the folder later.
    }
  }

  private async readNote(id: string) {
    try {
      const written = await whileHeld(() => readFile(join(this.root(), id, NOTE_FILE), 'utf8'));
      const note = fields(JSON.parse(written));
      const model = { id, task: text(note.task), uid: text(note.uid), at: Number(note.at) };
      return { model, blend: basename(text(note.blend)), ops: basename(text(note.ops)) };
    } catch {
      return null;
    }
  }

  /**
   * Returns the models with unsaved changes, newest first, and removes all beyond the newest three. Their age doesn't
   * matter: after the clock was corrected, this morning's work can look years old.
   */
  async leftovers(isOpen: (id: string) => boolean): Promise<UnsavedModel[]> {
    const ids = (await readdir(this.root()).catch(() => [])).filter((id) => ID.test(id) && !isOpen(id));
    const found: UnsavedModel[] = [];
    for (const id of ids) {
      const note = await this.readNote(id);
      if (note && note.model.at > 0) found.push(note.model);
      else this.drop(id);
    }
    found.sort((a, b) => b.at - a.at);
    for (const { id } of found.splice(MAX_MODELS)) this.drop(id);
    return found;
  }

  async read(id: string): Promise<SavedState | null> {
    const note = ID.test(id) ? await this.readNote(id) : null;
    if (!note) return null;
    const dir = join(this.root(), id);
    const bytes = await whileHeld(() => readFile(join(dir, note.ops))).catch(() => null);
    return {
      blend: join(dir, note.blend),
      // If the latest changes can't be read, the project file still has most of the work.
      ops: bytes ? (list(deserialize(bytes)) as EditOp[]) : [],
    };
  }
}

/** Whether changes to any model are kept in the data folder. */
export function anyUnsaved(file: (name: string) => string): boolean {
  const root = file(UNSAVED_MODELS);
  return existsSync(root) && readdirSync(root).some((id) => ID.test(id));
}
