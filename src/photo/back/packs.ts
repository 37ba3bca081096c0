import { readdirSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { sha256File } from '../../base/back/download.js';
import type { ModelInfo, RuntimeInfo } from '../core/jobs.js';
import { ensureFiles, isInstalled, type Progress } from './ai_fetch.js';
import type { AllowList } from './allow_list.js';
import { plainError } from './errors.js';

const MB = 1_000_000;

/** The downloaded packs of the photo AI, one folder each. A pack is either a model or the runtime that runs models. */
export class Packs {
  /** Ends when all downloads so far have ended. The next one waits for it. */
  private last: Promise<void> = Promise.resolve();

  constructor(
    readonly list: AllowList,
    /** The folder that contains all packs, and the address where the hidden page finds them. */
    private readonly root: string,
    private readonly address: string,
    private readonly retryMs?: number,
  ) {}

  /** The name contains the start of the first file's SHA-256, so that a new version gets a new folder. */
  private packDir(id: string): string {
    return `${id}-${(this.list.pack(id)?.files[0]?.sha256 ?? '').slice(0, 8)}`;
  }

  installed(id: string): boolean {
    const folder = join(this.root, this.packDir(id));
    return (
      this.list.pinned(id) &&
      this.list.pack(id)!.files.every((file) => isInstalled(file, join(folder, file.name)))
    );
  }

  /** Megabytes still to download. */
  mbOf(ids: readonly string[]): number {
    const missing = ids.filter((id) => !this.installed(id));
    return Math.ceil(missing.reduce((sum, id) => sum + this.bytesOf(id), 0) / MB);
  }

  bytesOf(id: string): number {
    return this.list.pack(id)?.files.reduce((sum, file) => sum + (file.size ?? 0), 0) ?? 0;
  }

  /** Downloads those of the packs that aren't installed yet. */
  async setup(
    ids: readonly string[],
    options: { signal: AbortSignal; onProgress?: (progress: Progress) => void },
  ): Promise<void> {
    const before = this.last;
    // The owner can also stop while this waits for another download, which may take long.
    const stopped = new Promise((end) => options.signal.addEventListener('abort', end));
    const own = Promise.race([before, stopped]).then(() => this.download(ids, options));
    this.last = Promise.allSettled([before, own]).then(() => {});
    return own;
  }

  private async download(
    ids: readonly string[],
    { signal, onProgress = () => {} }: { signal: AbortSignal; onProgress?: (progress: Progress) => void },
  ): Promise<void> {
    if (!ids.every((id) => this.list.pinned(id)))
      throw plainError("This part of the photo AI isn't available in this version yet.", { notPinned: true });
    const missing = ids.filter((id) => !this.installed(id));
    if (missing.length === 0) return;
    await mkdir(this.root, { recursive: true });
    const total = missing.reduce((sum, id) => sum + this.bytesOf(id), 0);
    let done = 0;
    for (const id of missing) {
      const { files, kind } = this.list.pack(id)!;
      const size = this.bytesOf(id);
      const what = kind === 'runtime' ? 'the photo AI engine' : 'the photo AI model';
      await ensureFiles(files, join(this.root, this.packDir(id)), {
        signal,
        what,
        retryMs: this.retryMs,
        // Files that an earlier download has finished count as progress too.
        onProgress: (pack) => onProgress({ have: done + size - pack.total + pack.have, total }),
      });
      done += size;
    }
    await this.tidy();
  }

  /**
   * Deletes files that were damaged after their download, for example by a power cut, so that they are downloaded
   * again.
   */
  async recheck(ids: readonly string[]): Promise<void> {
    for (const id of ids)
      for (const { name, sha256 } of this.list.pack(id)!.files) {
        const path = join(this.root, this.packDir(id), name);
        // A file that can't be read right now may be intact, so keep it.
        const actual = await sha256File(path).catch(() => sha256);
        if (actual !== sha256) await rm(path, { force: true }).catch(() => {});
      }
  }

  /** Removes the packs of earlier versions. */
  private async tidy(): Promise<void> {
    const current = this.list.availableIds().map((id) => this.packDir(id));
    for (const name of readdirSync(this.root))
      if (/^[a-z0-9-]+-[0-9a-f]{8}$/.test(name) && !current.includes(name))
        await rm(join(this.root, name), { recursive: true, force: true }).catch(() => {});
  }

  async remove(): Promise<boolean> {
    try {
      await rm(this.root, { recursive: true, force: true });
      return true;
    } catch {
      return false;
    }
  }

  /** Returns the path of an installed file, or undefined if there is none. */
  find(folder: string, name: string): string | undefined {
    const id = this.list.availableIds().find((packId) => this.packDir(packId) === folder);
    const file = id && this.list.pack(id)!.files.find((packFile) => packFile.name === name);
    const path = join(this.root, folder, name);
    return file && isInstalled(file, path) ? path : undefined;
  }

  private addressOf(id: string): string {
    return `${this.address}/rt/${this.packDir(id)}/`;
  }

  runtimeInfo(id: string, threads: number): RuntimeInfo {
    const entry = this.list.pack(id)?.entry ?? '';
    return { pack: id, base: this.addressOf(id), entry, gpu: id === 'ort-gpu', threads };
  }

  modelInfo(id: string): ModelInfo {
    const { files, io = {}, label } = this.list.pack(id)!;
    return { id, url: this.addressOf(id) + files[0]!.name, io, label };
  }
}
