/*
 * Connects draft deletion to the shell and answers the page's calls about drafts. openDrafts
 * supplies what createDrafts can't know by itself: which folders are being edited, where an import
 * is writing, and whether sync is possible. answerDrafts uses the resulting object to discard one
 * draft or to retry the pending ones.
 */
import { dirname } from 'node:path';
import { answerPage, type Log, type ModuleContext } from '../../../base/back/context.js';
import type { DataFolder } from '../../../base/back/data_folder.js';
import { inDir, realPath } from '../../../base/back/in_dir.js';
import { PLAT } from '../../../base/back/platform.js';
import { DRAFTS } from '../../core/channels.js';
import type { Channels } from '../channels.js';
import { createDrafts, type Drafts } from './drafts.js';
import type { Folders } from '../folders.js';
import { maySync } from '../prefs.js';
import { PENDING_DRAFTS } from '../../core/data.js';

const SWEEP_EVERY = 20_000;

export function openDrafts(
  data: DataFolder,
  folders: Folders,
  edits: ModuleContext['edits'],
  log: Log,
): Drafts {
  return createDrafts({
    modelsDir: folders.MODELS_DIR,
    pendingFile: () => data.file(PENDING_DRAFTS.name),
    paths: data.paths,
    log,
    // The edits are read at each call, so an editor opened after startup protects its folder too.
    isOpen: (dir) => [...edits.values()].some((edit) => sameFolder(edit.dir, dir)),
    busy: async (dir) => dir === (await importFolder()),
    keepOrphans: () => maySync(data),
  });
}

/** Imported only here, because Pelmora has to start even if this feature is missing. */
async function importFolder(): Promise<string | null> {
  // If the feature can't be loaded, the result is null, which equals no folder, so nothing counts
  // as busy.
  const models = await import('../../../models/back/api.js').catch(() => null);
  return models?.importFolder() ?? null;
}

export function answerDrafts(
  channels: Channels,
  drafts: Drafts,
  folders: Folders,
  log: Log,
  now: () => number = Date.now,
): void {
  let sweptAt = -Infinity;
  answerPage(channels, DRAFTS, {
    async dropDraft(project) {
      const path = inDir(folders.MODELS_DIR(), project);
      if (!path || drafts.kindOf(dirname(path)) !== 'draft') return { ok: false };
      const { editorLeft } = await import('../../../editor/back/api.js');
      await editorLeft(dirname(path));
      const { ok, pending } = await drafts.remove(dirname(path));
      return ok ? { ok } : { ok, pending };
    },
    async sweep() {
      if (now() - sweptAt < SWEEP_EVERY) return { ok: true, skipped: true };
      // Set before the await, so that a call during a slow sweep is skipped too. After a sweep at
      // 0 ms, a call at 19,999 ms is skipped and one at 20,000 ms runs.
      sweptAt = now();
      try {
        return { ok: true, ...(await drafts.sweepPending()) };
      } catch (error) {
        log('drafts sweep', error);
        return { ok: true, removed: 0, left: 0 };
      }
    },
  });
}

function sameFolder(a: string, b: string): boolean {
  // Two spellings of one folder must match, or a draft open in an editor would look unused.
  const name = (dir: string) => (PLAT === 'linux' ? realPath(dir) : realPath(dir).toLowerCase());
  return name(a) === name(b);
}
