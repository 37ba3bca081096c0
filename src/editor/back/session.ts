import { copyFileSync, existsSync, rmSync } from 'node:fs';
import { copyFile, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { ModuleContext } from '../../base/back/context.js';
import { whereNow } from '../../base/back/in_dir.js';
import { ownFolder, workPath } from '../../base/back/work_folder.js';
import { stopError } from '../../base/back/stopped.js';
import { PlainError } from '../../base/core/plain_error.js';
import { count, list } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import {
  Bridge,
  Refusal,
  sceneFaces,
  sceneSize,
  survive,
  takeSpare,
  type EngineCommand,
  type EngineReply,
} from '../../engine/back/api.js';
import type { EditedModel, EditNotes, EditSnapshot, SavedPicture, SavedVersion } from '../core/channels.js';
import { BLOB_OPS, checkOps, stepMs, type EditOp } from '../core/edit_ops.js';
import { colorParts, type ColorStl } from './handoff.js';
import { saveVersion, takePicture } from './save.js';
import { EDITOR_WORK } from './versions.js';

export const CLOSED = 'The editor was closed. Open it again.';
const GONE = "That step isn't available anymore.";
const NOTHING = "There's nothing printable in the model yet.";

/** The value of `loaded` while the engine's scene equals no snapshot. */
const NONE = -1;

interface ColoredStl {
  file: string;
  /** One STL per color, or null for a model of one color. */
  parts: ColorStl[] | null;
  /** The file holds cut pieces that lie side by side. */
  apart?: boolean;
}

/**
 * A model that is open in the editor. It has an engine that holds the scene, and a work folder with one snapshot for
 * each step. Each step names the snapshot that it starts from as its `base`, so undo and redo only need another
 * `base`. The files that the model was opened from never change.
 */
export class EditSession {
  readonly exe: string;
  /**
   * The folder for snapshots. It isn't inside the model's folder, because a cloud drive would upload every snapshot.
   */
  readonly work = workPath(EDITOR_WORK);
  /** A folder with a second copy of the newest snapshot, as long as that isn't saved. See `UnsavedWork`. */
  unsaved = this.work;
  nextSnapshot = 0;
  /** The number of the snapshot that the engine's scene equals. Set it to `NONE` before changing the scene. */
  loaded = NONE;
  bridge: Bridge | null = null;
  closed = false;
  private readonly findSource: () => string;
  private chain: Promise<unknown> = Promise.resolve();
  private blobN = 0;
  /** The owner has stopped the running step. */
  cancelled = false;
  private running: AbortController | null = null;

  constructor({ exe, src, inModels }: { exe: string; src: string; inModels?: ModuleContext['inModels'] }) {
    this.exe = exe;
    this.findSource = () => (inModels ? whereNow(src, inModels) : src);
  }

  get src(): string {
    return this.findSource();
  }

  get dir(): string {
    return dirname(this.src);
  }

  /**
   * Runs a step after all earlier ones have ended. All work with the engine goes through this queue, because the
   * engine has only one scene.
   */
  enqueue<T>(step: () => Promise<T>): Promise<T> {
    const result = this.chain.then(step, step);
    this.chain = result.catch(() => {});
    return result;
  }

  snapshotPath(k: number, ext: string): string {
    return join(this.work, `s${k}.${ext}`);
  }

  /** Sends a command to the engine. If the engine refuses it, this doesn't throw: check `ok`. */
  async ask(cmd: EngineCommand, ms?: number, onProgress?: (text: string) => void): Promise<EngineReply> {
    if (!this.bridge) throw new PlainError(CLOSED);
    return this.bridge.send(cmd, ms, onProgress);
  }

  /** Sends a command to the engine. Throws a `Refusal` if the engine refuses it. */
  async send(cmd: EngineCommand, ms?: number, onProgress?: (text: string) => void): Promise<EngineReply> {
    const reply = await this.ask(cmd, ms, onProgress);
    if (reply.ok) return reply;
    // After a fault, the engine may be broken for good. The next step starts a new one.
    if (reply.fault) this.bridge?.kill();
    throw new Refusal(reply);
  }

  async ensure(): Promise<void> {
    if (this.closed) throw new PlainError(CLOSED);
    if (this.bridge && !this.bridge.dead) return;
    this.loaded = NONE;
    const spare = takeSpare(this.exe);
    this.bridge = spare?.bridge ?? new Bridge(this.exe);
    await (spare?.ready ?? this.bridge.start());
  }

  /** Returns the project file of a snapshot. Throws if that snapshot doesn't exist. */
  projectFile(base: unknown): string {
    const exists = Number.isInteger(base) && (base as number) >= 0 && (base as number) < this.nextSnapshot;
    const file = this.snapshotPath(base as number, 'blend');
    if (this.closed) throw new PlainError(CLOSED);
    const copy = join(this.unsaved, basename(file));
    if (exists && !existsSync(file) && existsSync(copy)) {
      // Some systems delete temporary files after a few days, even while the editor is open. Restore the second copy.
      ownFolder(this.work);
      copyFileSync(copy, file);
    }
    if (!exists || !existsSync(file)) throw new PlainError(GONE);
    return file;
  }

  /** Loads a snapshot into the engine, unless it is loaded already. */
  async goTo(base: unknown): Promise<void> {
    const path = this.projectFile(base);
    await this.ensure();
    if (this.loaded === base) return;
    this.loaded = NONE;
    await this.send({ cmd: 'edit_open', path });
    this.loaded = base as number;
  }

  /**
   * Writes the changes' bytes to files for the engine. The file names are chosen here, so that the page can't make
   * the engine read any other file.
   */
  async withBlobs(ops: readonly EditOp[]): Promise<EditOp[]> {
    const sent: EditOp[] = [];
    for (const op of ops) {
      const { blob, ...rest } = op;
      if (!BLOB_OPS.has(op.op) || !blob) {
        sent.push(op);
        continue;
      }
      const path = join(this.work, `b${this.blobN++}.bin`);
      await writeFile(path, blob);
      sent.push({ ...rest, path } as EditOp);
    }
    return sent;
  }

  async dropBlobs(): Promise<void> {
    const names = await readdir(this.work).catch(() => []);
    for (const name of names.filter((file) => /^b\d+\.bin$/.test(file)))
      await rm(join(this.work, name), { force: true }).catch(() => {});
  }

  /** Applies changes to the engine's scene. It then equals no snapshot. */
  async change(ops: readonly EditOp[], onProgress?: (text: string) => void): Promise<EngineReply> {
    this.loaded = NONE;
    try {
      return await this.send({ cmd: 'edit_apply', ops: await this.withBlobs(ops) }, stepMs(ops), onProgress);
    } finally {
      await this.dropBlobs();
    }
  }

  /** Loads the snapshot `base` again after a step has failed halfway. */
  async goBack(base: unknown): Promise<void> {
    this.loaded = NONE;
    const reload = () => this.goTo(base).catch(() => {});
    // The owner has pressed Stop and shouldn't have to wait until a new engine has started.
    if (this.cancelled) void this.enqueue(reload);
    else await reload();
  }

  private async snapshot(reply: Fields): Promise<EditSnapshot> {
    const k = this.nextSnapshot++;
    await this.send({ cmd: 'edit_snapshot', path: this.snapshotPath(k, 'blend') });
    await this.send({ cmd: 'edit_glb', path: this.snapshotPath(k, 'glb') });
    this.loaded = k;
    return {
      snap: k,
      glb: await takeFile(this.snapshotPath(k, 'glb')),
      parts: list(reply.parts) as EditSnapshot['parts'],
      size: sceneSize(reply),
      faces: sceneFaces(reply),
      select: (reply.select as EditSnapshot['select']) ?? null,
    };
  }

  open(): Promise<EditSnapshot> {
    return this.enqueue(async () => {
      if (this.closed) throw new PlainError(CLOSED);
      ownFolder(this.work);
      const openModel = async () => {
        this.nextSnapshot = 0;
        await this.ensure();
        return this.snapshot(await this.send({ cmd: 'edit_open', path: this.src }));
      };
      return survive(openModel, () => this.closed);
    });
  }

  /** Adds a project file as a new snapshot. Returns its number. */
  adopt(file: string): Promise<number> {
    return this.enqueue(async () => {
      if (this.closed) throw new PlainError(CLOSED);
      const k = this.nextSnapshot++;
      await copyFile(file, this.snapshotPath(k, 'blend'));
      return k;
    });
  }

  apply(base: unknown, given: unknown, onProgress?: (text: string) => void): Promise<EditedModel> {
    return this.stoppable(async () => {
      const ops = checkOps(given);
      await this.goTo(base);
      let reply: EngineReply;
      try {
        reply = await this.change(ops, onProgress);
      } catch (error) {
        await this.goBack(base);
        throw error;
      }
      const msel = (reply.msel as EditedModel['msel']) ?? null;
      return { ...(await this.snapshot(reply)), msel, ...notesOf(reply) };
    });
  }

  /**
   * Runs a step that `cancel` can stop. `signal` then aborts work outside the engine, and the step throws an error
   * with the message `stopped`. If the engine crashes, `work` is called a second time, so it has to begin with `goTo`.
   */
  stoppable<T>(
    work: (signal: AbortSignal) => Promise<T>,
    stopped = 'Stopped. Nothing was changed.',
  ): Promise<T> {
    return this.enqueue(async () => {
      this.cancelled = false;
      this.running = new AbortController();
      try {
        const { signal } = this.running;
        return await survive(
          () => work(signal),
          () => this.cancelled || this.closed,
        );
      } catch (error) {
        throw this.cancelled ? stopError(stopped) : error;
      } finally {
        this.running = null;
      }
    });
  }

  /** Stops the running step at once. Returns false if there is none. */
  cancel(): boolean {
    if (!this.running || !this.bridge || this.bridge.dead) return false;
    this.cancelled = true;
    this.running.abort();
    this.bridge.kill();
    return true;
  }

  /** Returns one part as the changes would make it, without keeping the changes. */
  preview(
    base: unknown,
    given: unknown,
    part: unknown,
  ): Promise<EditNotes & { glb: Uint8Array; faces: number }> {
    return this.stoppable(async () => {
      const ops = checkOps(given);
      const id = partId(part);
      await this.goTo(base);
      this.loaded = NONE;
      const path = join(this.work, 'preview.glb');
      try {
        const cmd = { cmd: 'edit_preview', ops: await this.withBlobs(ops), part: id, path };
        const reply = await this.send(cmd, 300_000);
        return { glb: await readFile(path), faces: count(reply.faces), ...notesOf(reply) };
      } finally {
        await this.dropBlobs();
        await rm(path, { force: true }).catch(() => {});
      }
    });
  }

  /** Returns the surface of one part for Edit mode. `readMesh` parses it. */
  meshGet(base: unknown, part: unknown): Promise<Uint8Array> {
    return this.stoppable(async () => {
      const id = partId(part);
      await this.goTo(base);
      const path = join(this.work, 'mesh.bin');
      try {
        await this.send({ cmd: 'mesh_get', part: id, path }, 120_000);
        return await readFile(path);
      } finally {
        await rm(path, { force: true }).catch(() => {});
      }
    });
  }

  /** Returns where the arms, legs and head of starter figures are. */
  landmarks(base: unknown, targets: unknown): Promise<unknown[]> {
    return this.enqueue(async () => {
      await this.goTo(base);
      const cmd = { cmd: 'helper_landmarks', targets: list(targets).slice(0, 4) };
      return list((await this.send(cmd, 45_000)).bodies);
    });
  }

  /**
   * Writes snapshot `base` with the changes `given` as an STL: the whole model, or only the parts in `only`. With
   * `colors`, also writes one STL per color.
   */
  exportStl(base: unknown, given: unknown, dest: string, only?: unknown): Promise<string>;
  exportStl(
    base: unknown,
    given: unknown,
    dest: string,
    only: unknown,
    opt: { colors: true },
  ): Promise<ColoredStl>;
  exportStl(
    base: unknown,
    given: unknown,
    dest: string,
    only?: unknown,
    { colors = false } = {},
  ): Promise<string | ColoredStl> {
    return this.stoppable(async () => {
      const ops = checkOps(given);
      await this.goTo(base);
      if (ops.length > 0) await this.change(ops);
      await this.cutHoles();
      const ids = list(only).filter(isPartId);
      const cmd: EngineCommand = { cmd: 'stl', path: dest };
      if (ids.length > 0) cmd.ids = ids;
      if (colors) cmd.colors = true;
      const reply = await this.ask(cmd);
      const parts = colors && reply.ok ? colorParts(dest, reply.colors) : null;
      if (colors && !parts)
        // The per-color files aren't usable. Don't leave any in the slicer's folder.
        for (const k of list(reply.colors).slice(0, 64).keys())
          await rm(dest.replace(/(?:\.stl)?$/i, `.c${k}.stl`), { force: true });
      if (!reply.ok || (!parts && !existsSync(dest))) throw new PlainError(NOTHING, { cause: reply.error });
      return colors ? { file: dest, parts, ...(reply.apart === true && { apart: true }) } : dest;
    });
  }

  /**
   * Hides the hole blocks that weren't cut out. Blender would otherwise show them as solid blocks in a saved project
   * file.
   */
  async cutHoles(): Promise<void> {
    this.loaded = NONE;
    await this.send({ cmd: 'edit_holes' });
  }

  /** Saves the model as its next version, beside the files that it was opened from. */
  async save(
    base: unknown,
    given: unknown,
    onProgress?: (text: string) => void,
    onPicture?: (picture: SavedPicture | null, blend: string) => void,
  ): Promise<SavedVersion> {
    const saved = await this.stoppable(
      () => saveVersion(this, base, checkOps(given), onProgress),
      'Stopped. No new version was saved.',
    );
    void this.enqueue(async () => {
      onPicture?.(await takePicture(this, saved.files, saved.version), saved.files.blend);
    });
    return saved;
  }

  /**
   * Ends the session after its running step, and after the picture of a version that was just saved. Other steps fail
   * from now on.
   */
  async close(): Promise<void> {
    this.closed = true;
    await this.chain;
    const { bridge } = this;
    this.bridge = null;
    await bridge?.quit();
    await rm(this.work, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
  }

  kill(): void {
    this.closed = true;
    this.bridge?.kill();
    this.bridge = null;
    try {
      rmSync(this.work, { recursive: true, force: true });
    } catch {
      // The engine still has a file open. The next start of Pelmora removes the folder.
    }
  }
}

function notesOf(reply: Fields): EditNotes {
  return { notes: list(reply.notes) as string[], info: isRecord(reply.info) ? reply.info : {} };
}

const isPartId = (id: unknown): id is string => typeof id === 'string' && id.length <= 80;

function partId(id: unknown): string {
  if (!isPartId(id)) throw new PlainError('Pick a part first.');
  return id;
}

/** Reads a file and deletes it. Undo only needs a snapshot's project file, so the copy for the page is read once. */
async function takeFile(path: string): Promise<Uint8Array> {
  try {
    return await readFile(path);
  } finally {
    // If an antivirus has the file open, it is deleted later, with the work folder.
    await rm(path, { force: true }).catch(() => {});
  }
}
