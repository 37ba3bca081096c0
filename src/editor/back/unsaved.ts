import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { deserialize, serialize } from 'node:v8';
import { copyOut, flush, whileHeld } from '../../base/back/copy_out.js';
import { fields, list, text } from '../../base/core/read.js';
import type { UnsavedModel } from '../core/channels.js';
import { UNSAVED_MODELS } from '../core/data.js';
import type { EditOp } from '../core/edit_ops.js';

/** So many models that nobody has come back for. */
const MOST = 3;
const ID = /^[0-9a-f]{16}$/;
const NOTE = 'model.json';

interface Kept {
  /** A project file, and the changes that it doesn't have yet. */
  blend: string;
  ops: EditOp[];
}

/**
 * What isn't saved of the open models, by session, in the data folder: the temporary folder is emptied when some
 * computers start. Each has its newest state alone. Its note is written last and names the files, so that a power cut
 * leaves the state before or the new one.
 */
export class UnsavedWork {
  private readonly writing = new Map<string, Promise<unknown>>();
  /** What is still being written of them goes away too. */
  private readonly dropped = new Set<string>();
  private n = 0;

  constructor(private readonly root: () => string) {}

  /** `blend` is never changed by anybody afterwards. */
  async keep(
    id: string,
    blend: string,
    ops: readonly EditOp[],
    model: Pick<UnsavedModel, 'task' | 'uid'>,
  ): Promise<void> {
    this.dropped.delete(id);
    const before = this.writing.get(id) ?? Promise.resolve();
    const mine = before.catch(() => {}).then(() => this.write(id, blend, ops, model));
    this.writing.set(id, mine);
    await mine.finally(() => this.writing.get(id) === mine && this.writing.delete(id));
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
    const there = await readdir(dir);
    const names = { blend: basename(blend), ops: `${this.n++}.ops` };
    if (!there.includes(names.blend)) {
      await copyOut(blend, join(dir, names.blend));
      await whileHeld(() => flush(join(dir, names.blend)));
    }
    await writeFile(join(dir, names.ops), serialize(ops), { flush: true });
    const note = join(dir, `${NOTE}.part`);
    await writeFile(note, JSON.stringify({ ...model, ...names, at: Date.now() }), { flush: true });
    await whileHeld(() => rename(note, join(dir, NOTE)));
    // What somebody holds goes away the next time.
    for (const name of there)
      if (name !== names.blend && name !== NOTE) await rm(join(dir, name), { force: true }).catch(() => {});
    if (this.dropped.has(id)) this.drop(id);
  }

  /** At once: the application may be about to end. */
  drop(id: string): void {
    if (!ID.test(id)) return;
    this.dropped.add(id);
    const dir = join(this.root(), id);
    try {
      rmSync(join(dir, NOTE), { force: true });
      rmSync(dir, { recursive: true, force: true });
    } catch {
      // Somebody holds a file. Without its note it is swept at the next start.
    }
  }

  private async note(id: string) {
    try {
      const written = await whileHeld(() => readFile(join(this.root(), id, NOTE), 'utf8'));
      const note = fields(JSON.parse(written));
      const model = { id, task: text(note.task), uid: text(note.uid), at: Number(note.at) };
      return { model, blend: basename(text(note.blend)), ops: basename(text(note.ops)) };
    } catch {
      return null;
    }
  }

  /**
   * Newest first; what is beyond the number that is kept goes away. Nothing does for its age: after a clock was set right,
   * this morning's work can look years old.
   */
  async left(isOpen: (id: string) => boolean): Promise<UnsavedModel[]> {
    const ids = (await readdir(this.root()).catch(() => [])).filter((id) => ID.test(id) && !isOpen(id));
    const found: UnsavedModel[] = [];
    for (const id of ids) {
      const note = await this.note(id);
      if (note && note.model.at > 0) found.push(note.model);
      else this.drop(id);
    }
    found.sort((a, b) => b.at - a.at);
    for (const { id } of found.splice(MOST)) this.drop(id);
    return found;
  }

  async read(id: string): Promise<Kept | null> {
    const note = ID.test(id) ? await this.note(id) : null;
    if (!note) return null;
    const dir = join(this.root(), id);
    const bytes = await whileHeld(() => readFile(join(dir, note.ops))).catch(() => null);
    return {
      blend: join(dir, note.blend),
      // The changes are a little of the work, the project file is most of it.
      ops: bytes ? (list(deserialize(bytes)) as EditOp[]) : [],
    };
  }
}

/** Whether changes to any model are kept in the data folder. */
export function anyUnsaved(file: (name: string) => string): boolean {
  const root = file(UNSAVED_MODELS);
  return existsSync(root) && readdirSync(root).some((id) => ID.test(id));
}
