import { randomBytes } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { rmSync, statSync } from 'node:fs';
import { ownFolder, sweepWorkFolders, workPath } from '../../base/back/work_folder.js';
import { text } from '../../base/core/read.js';
import type { PlateOf, Sliced } from '../core/channels.js';
import { LIM } from './limits.js';
import { UserError } from './user_error.js';

/** A sliced file, known until the application closes. */
export interface PrintJob extends Pick<Sliced, 'kind' | 'name'>, PlateOf {
  file: string;
  /** Pelmora's folder for this file, which is deleted with it. Null for a file of the owner's own. */
  dir: string | null;
  /** The slicer's warning about empty layers in the model. */
  gap?: string;
  /** Whether the slicer found parts with nothing below them, which need supports and have none. */
  unsupported?: boolean;
}

const MOST_JOBS = 6;

export class PrintJobs {
  private readonly jobs = new Map<string, PrintJob>();
  private readonly folders = new Set<string>();

  /** `root` holds a folder for each slice. */
  constructor(private readonly root: string) {}

  find(id: unknown): PrintJob | undefined {
    return this.jobs.get(text(id));
  }

  /** Returns what the page gets to know of the job. */
  add(job: PrintJob): Sliced {
    const id = randomBytes(9).toString('hex');
    this.jobs.set(id, job);
    return { job: id, kind: job.kind, name: job.name, size: sizeOf(job) };
  }

  /** Makes a folder for one more slice, and deletes the oldest print files. */
  async newFolder(): Promise<string> {
    for (const [id, { dir }] of this.jobs) {
      if (this.jobs.size < MOST_JOBS) break;
      this.jobs.delete(id);
      if (dir) await rm(dir, { recursive: true, force: true }).catch(() => {});
    }
    const dir = ownFolder(workPath('', this.root));
    this.folders.add(dir);
    return dir;
  }

  /** Deletes folders that an earlier run of Pelmora left behind. */
  sweep(): Promise<void> {
    return sweepWorkFolders('', this.root);
  }

  /** Deletes all folders synchronously, because Pelmora is quitting and wouldn't wait for a promise. */
  dropAll(): void {
    for (const dir of this.folders)
      try {
        rmSync(dir, { recursive: true, force: true });
      } catch {
        // The next start sweeps it.
      }
  }
}

export function known(job: PrintJob | undefined): PrintJob {
  if (!job) throw new UserError('Slice the model again first.');
  return job;
}

export function sizeOf({ file }: PrintJob): number {
  const found = statSync(file, { throwIfNoEntry: false });
  if (!found?.isFile()) throw new UserError('The sliced file is gone. Slice the model again.');
  if (found.size > LIM.upload) throw new UserError('The file is too big to send.');
  return found.size;
}
