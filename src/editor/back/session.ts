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

/** No snapshot: the engine's scene is none that could be gone back to. */
const NONE = -1;

interface ColoredStl {
  file: string;
  /** Null for a model of one color. */
  parts: ColorStl[] | null;
  /** Cut pieces lie side by side in it. */
  apart?: boolean;
}

/**
 * One model open in the editor: an engine that holds its scene, and a work folder with one snapshot for each
 * step. Numbers of snapshots only grow; every step names the one it starts from, so undo and redo are nothing
 * but another `base`. The files the model was opened from are never written.
 */
export class EditSession {
  readonly exe: string;
  /** Not beside the model, which a cloud drive may be watching. */
  readonly work = workPath(EDITOR_WORK);
  /** Where the newest snapshot lies too, while it isn't saved. */
  unsaved = this.work;
  /** The number of the next snapshot. */
  n = 0;
  /** The snapshot that the engine's scene equals. Whoever changes the scene first sets it to -1. */
  loaded = NONE;
  bridge: Bridge | null = null;
  closed = false;
  private readonly place: () => string;
  private chain: Promise<unknown> = Promise.resolve();
  private blobN = 0;
  /** The owner stopped the running step. */
  cancelled = false;
  /** Ends the running step; null while there is none. */
  private running: AbortController | null = null;

  constructor({ exe, src, inModels }: { exe: string; src: string; inModels?: ModuleContext['inModels'] }) {
    this.exe = exe;
    this.place = () => (inModels ? whereNow(src, inModels) : src);
  }

  get src(): string {
    return this.place();
  }

  get dir(): string {
    return dirname(this.src);
  }

  /** Runs a step once every earlier one has ended. All engine work on a session goes through here. */
  q<T>(step: () => Promise<T>): Promise<T> {
    const result = this.chain.then(step, step);
    this.chain = result.catch(() => {});
    return result;
  }

  snap(k: number, ext: string): string {
    return join(this.work, `s${k}.${ext}`);
  }

  /** Resolves with a refusal too. */
  async ask(cmd: EngineCommand, ms?: number, onProgress?: (text: string) => void): Promise<EngineReply> {
    if (!this.bridge) throw new PlainError(CLOSED);
    return this.bridge.send(cmd, ms, onProgress);
  }

  /** A refusal fails, in the engine's words when they are fit for the owner. */
  async send(cmd: EngineCommand, ms?: number, onProgress?: (text: string) => void): Promise<EngineReply> {
    const reply = await this.ask(cmd, ms, onProgress);
    if (reply.ok) return reply;
    // It may never work again; the next step begins with a new one.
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

  /** The project file of that snapshot. */
  known(base: unknown): string {
    const known = Number.isInteger(base) && (base as number) >= 0 && (base as number) < this.n;
    const file = this.snap(base as number, 'blend');
    if (this.closed) throw new PlainError(CLOSED);
    const kept = join(this.unsaved, basename(file));
    if (known && !existsSync(file) && existsSync(kept)) {
      // Some systems clear out temporary files that are days old, also of an open editor.
      ownFolder(this.work);
      copyFileSync(kept, file);
    }
    if (!known || !existsSync(file)) throw new PlainError(GONE);
    return file;
  }

  /** Makes the engine hold that snapshot. */
  async goTo(base: unknown): Promise<void> {
    const path = this.known(base);
    await this.ensure();
    if (this.loaded === base) return;
    this.loaded = NONE;
    await this.send({ cmd: 'edit_open', path });
    this.loaded = base as number;
  }

  /** Large data goes to the engine as files, whose names only we choose. */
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

  /** Applies changes to the held scene, which then equals no snapshot. */
  async change(ops: readonly EditOp[], onProgress?: (text: string) => void): Promise<EngineReply> {
    this.loaded = NONE;
    try {
      return await this.send({ cmd: 'edit_apply', ops: await this.withBlobs(ops) }, stepMs(ops), onProgress);
    } finally {
      await this.dropBlobs();
    }
  }

  /** Half-done changes are thrown away; the next step starts from where this one did. */
  async goBack(base: unknown): Promise<void> {
    this.loaded = NONE;
    const back = () => this.goTo(base).catch(() => {});
    // Whoever pressed Stop waits for no new engine.
    if (this.cancelled) void this.q(back);
    else await back();
  }

  private async snapshot(reply: Fields): Promise<EditSnapshot> {
    const k = this.n++;
    await this.send({ cmd: 'edit_snapshot', path: this.snap(k, 'blend') });
    await this.send({ cmd: 'edit_glb', path: this.snap(k, 'glb') });
    this.loaded = k;
    return {
      snap: k,
      glb: await takeFile(this.snap(k, 'glb')),
      parts: list(reply.parts) as EditSnapshot['parts'],
      size: sceneSize(reply),
      faces: sceneFaces(reply),
      select: (reply.select as EditSnapshot['select']) ?? null,
    };
  }

  open(): Promise<EditSnapshot> {
    return this.q(async () => {
      if (this.closed) throw new PlainError(CLOSED);
      ownFolder(this.work);
      const first = async () => {
        this.n = 0;
        await this.ensure();
        return this.snapshot(await this.send({ cmd: 'edit_open', path: this.src }));
      };
      return survive(first, () => this.closed);
    });
  }

  /** Takes a project file in as one more step; answers the step's number. */
  adopt(file: string): Promise<number> {
    return this.q(async () => {
      if (this.closed) throw new PlainError(CLOSED);
      const k = this.n++;
      await copyFile(file, this.snap(k, 'blend'));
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
   * A step that `cancel` ends; it then fails with that sentence. It begins with `goTo` and bears being begun anew.
   * `signal` is for work outside the engine.
   */
  stoppable<T>(
    work: (signal: AbortSignal) => Promise<T>,
    stopped = 'Stopped. Nothing was changed.',
  ): Promise<T> {
    return this.q(async () => {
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

  /** Ends the running step at once; false when there is none. */
  cancel(): boolean {
    if (!this.running || !this.bridge || this.bridge.dead) return false;
    this.cancelled = true;
    this.running.abort();
    this.bridge.kill();
    return true;
  }

  /** One part as the changes would make it; nothing of it is kept. */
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

  /** The surface of one part for the Edit mode; `readMesh` reads it. */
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

  /** Where a starter figure's arms, legs and head are. */
  landmarks(base: unknown, targets: unknown): Promise<unknown[]> {
    return this.q(async () => {
      await this.goTo(base);
      const cmd = { cmd: 'helper_landmarks', targets: list(targets).slice(0, 4) };
      return list((await this.send(cmd, 45_000)).bodies);
    });
  }

  /** Writes the model as it is at that step, with changes still to come, as one STL; also one a color if asked. */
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
        // Per-color files that can't be used must not lie in the slicer's folder.
        for (const k of list(reply.colors).slice(0, 64).keys())
          await rm(dest.replace(/(?:\.stl)?$/i, `.c${k}.stl`), { force: true });
      if (!reply.ok || (!parts && !existsSync(dest))) throw new PlainError(NOTHING, { cause: reply.error });
      return colors ? { file: dest, parts, ...(reply.apart === true && { apart: true }) } : dest;
    });
  }

  /** Hole blocks that weren't cut out never print as solid parts. The scene then equals no snapshot. */
  async cutHoles(): Promise<void> {
    this.loaded = NONE;
    await this.send({ cmd: 'edit_holes' });
  }

  /** Writes the next version beside the files the model was opened from. */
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
    void this.q(async () => {
      onPicture?.(await takePicture(this, saved.files, saved.version), saved.files.blend);
    });
    return saved;
  }

  /** Ends the session after the steps before it; later ones fail. */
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
      // Still held by the engine: a later start sweeps it.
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

/** Undo needs only the project file, so a view's copy is read once. */
async function takeFile(path: string): Promise<Uint8Array> {
  try {
    return await readFile(path);
  } finally {
    // One that an antivirus still reads goes with the work folder.
    await rm(path, { force: true }).catch(() => {});
  }
}
