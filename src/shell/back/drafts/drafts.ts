import { readdir, rm, rmdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Log } from '../../../base/back/context.js';
import { isRecord } from '../../../base/core/result.js';
import { DRAFT_MARK } from '../../../models/core/model.js';
import { DATED, isDrafts, isGone, kindOf, markedAt, type Kind } from './draft_kind.js';
import type { Paths } from '../../../base/core/data_file.js';
import { draftList } from './draft_list.js';

const MINUTE = 60_000;
const MONTH = 30 * 24 * 60 * MINUTE;
const MOST_TIMERS = 5;
/** Error codes of a file that is in use by a sync program, an antivirus, or a 3D engine that has just closed. */
const HELD = ['EPERM', 'EBUSY', 'EACCES', 'ENOTEMPTY', 'EMFILE', 'ENFILE'];

export interface DraftOptions {
  modelsDir: () => string;
  pendingFile: () => string;
  paths?: Paths;
  log?: Log;
  /** Whether an editor shows the folder. */
  isOpen?: (dir: string) => boolean;
  /** Whether a job is writing into the folder. */
  busy?: (dir: string) => Promise<boolean>;
  /** Whether to keep unfinished imports, because they may still be arriving from the owner's other computer. */
  keepOrphans?: () => boolean;
  delays?: readonly number[];
  now?: () => number;
  wait?: (ms: number) => Promise<unknown>;
  later?: (f: () => void, ms: number) => void;
  /** Deletes one entry of a folder. Tests replace this to simulate a file in use. */
  removeEntry?: (path: string) => Promise<void>;
}

interface Removed {
  ok: boolean;
  /** The folder still exists. Deleting it is tried again later. */
  pending?: boolean;
  error?: string;
}
interface Swept {
  removed: number;
  left: number;
}

export interface Drafts {
  kindOf: (dir: unknown) => Kind | null;
  remove: (dir: string, allowed?: readonly Kind[]) => Promise<Removed>;
  /** Tries again to delete the folders that couldn't be deleted before. */
  sweepPending: () => Promise<Swept>;
  /** Like `sweepPending`, but also deletes every draft and unfinished import in the Models folder. */
  sweepAll: () => Promise<Swept>;
}

/** Deletes model folders that were never saved, and nothing else. */
export function createDrafts({
  modelsDir,
  pendingFile,
  paths,
  log = () => {},
  isOpen = () => false,
  busy = () => Promise.resolve(false),
  keepOrphans = () => false,
  delays = [150, 300, 600, 1200, 2400],
  now = Date.now,
  wait = (ms) => sleep(ms),
  later = (f, ms) => void setTimeout(f, ms).unref(),
  removeEntry = (path) => rm(path, { recursive: true, force: true }),
}: DraftOptions): Drafts {
  const pending = draftList(pendingFile, log, paths);
  let sweeping: Promise<Swept> | null = null;
  let timersRun = 0;
  let timerSet = false;

  const kind = (dir: unknown) => kindOf(dir, modelsDir(), isOpen);

  /**
   * Deletes the draft's files, the marker last, so that a half-deleted draft is still recognized as one. Drawings,
   * photos and videos that the owner made from it stay, and so does their folder.
   */
  async function deleteFiles(dir: string, what: Kind): Promise<void> {
    const names = what === 'empty' ? [] : await readdir(dir);
    const inOrder = names.toSorted((a, b) => Number(a === DRAFT_MARK) - Number(b === DRAFT_MARK));
    let kept = false;
    for (const name of inOrder)
      if (isDrafts(name)) await removeEntry(join(dir, name));
      // rmdir only deletes an empty folder. Anything else stays.
      else await rmdir(join(dir, name)).catch(() => (kept = true));
    // Not recursive, so that it fails if something has appeared in the folder meanwhile.
    if (!kept) await rmdir(dir);
  }

  async function remove(dir: string, allowed: readonly Kind[] = ['draft']): Promise<Removed> {
    let failure: unknown = null;
    for (let tries = 0; tries <= delays.length; tries++) {
      if (isGone(dir)) break;
      const what = kind(dir);
      const expected = what && (allowed.includes(what) || (tries > 0 && what === 'empty'));
      if (!expected) {
        if (tries === 0) return { ok: false, error: 'not a draft' };
        break;
      }
      try {
        await deleteFiles(dir, what);
        pending.forget(dir);
        return { ok: true };
      } catch (error) {
        failure = error;
        if (!HELD.includes(codeOf(error))) break;
        if (tries < delays.length) await wait(delays[tries]!);
      }
    }
    if (isGone(dir)) {
      pending.forget(dir);
      return { ok: true };
    }
    log('drop draft', failure);
    pending.remember(dir, now());
    sweepLater();
    return { ok: false, pending: true, error: codeOf(failure) || String(failure) };
  }

  function sweepLater(): void {
    if (timerSet || timersRun >= MOST_TIMERS) return;
    timerSet = true;
    later(
      () => {
        timerSet = false;
        timersRun++;
        void sweepPending().then(({ left }) => {
          if (left > 0) sweepLater();
          else timersRun = 0;
        }, sweepLater);
      },
      MINUTE * (timersRun + 1),
    );
  }

  function sweepPending(): Promise<Swept> {
    return (sweeping ??= sweepList().finally(() => (sweeping = null)));
  }

  async function sweepList(): Promise<Swept> {
    const swept = { removed: 0, left: 0 };
    for (const { dir, at } of pending.read()) {
      if (await busy(dir)) {
        swept.left++;
        continue;
      }
      const what = kind(dir);
      if (isGone(dir) || now() - at > MONTH || !what || (what === 'draft' && markedAt(dir) > at + 1000)) {
        // Deleted, remembered too long ago, saved since, or a new draft with the old name.
        pending.forget(dir);
        continue;
      }
      if (what === 'orphan' && keepOrphans()) {
        swept.left++;
        continue;
      }
      try {
        await deleteFiles(dir, what);
      } catch (error) {
        if (!isGone(dir)) {
          swept.left++;
          if (!HELD.includes(codeOf(error))) log('drafts sweep', error);
          continue;
        }
      }
      pending.forget(dir);
      swept.removed++;
    }
    return swept;
  }

  async function sweepAll(): Promise<Swept> {
    const swept = { ...(await sweepPending()) };
    const names = await readdir(modelsDir()).catch(() => []);
    for (const name of names.filter((entry) => DATED.test(entry))) {
      const dir = join(modelsDir(), name);
      try {
        const what = kind(dir);
        if ((what !== 'draft' && what !== 'orphan') || (await busy(dir))) continue;
        const changed = Math.max((await stat(dir)).mtimeMs, what === 'draft' ? markedAt(dir) : 0);
        if (now() - changed < 10 * MINUTE || (what === 'orphan' && keepOrphans())) continue;
        if ((await remove(dir, [what])).ok) swept.removed++;
        else swept.left++;
      } catch (error) {
        log('models sweep', error);
      }
    }
    return swept;
  }

  return { kindOf: kind, remove, sweepPending, sweepAll };
}

function codeOf(error: unknown): string {
  return isRecord(error) && typeof error.code === 'string' ? error.code : '';
}
