import type { AiContext } from '../../ai/back/api.js';
import { isProvider, type KeyName } from '../../ai/core/providers.js';
import type { Log, ModuleContext } from '../../base/back/context.js';
import type { DataFolder } from '../../base/back/data_folder.js';
import { inDir } from '../../base/back/in_dir.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import type { Channels } from './channels.js';
import type { Folders } from './folders.js';
import { jobDir } from './job_dir.js';
import { savedKey } from './keys.js';
import type { PageWork } from './page_work.js';
import type { PrefsFile } from './prefs.js';
import type { Vault } from './vault.js';

interface Shell {
  host: DesktopHost;
  data: DataFolder;
  folders: Folders;
  channels: Channels;
  log: Log;
  file: PrefsFile;
  vault: Vault;
  pageWork: PageWork;
  edits: ModuleContext['edits'];
  toWin: ModuleContext['toWin'];
}

/** What the feature modules get of the shell: one object for all, and the key readers for the few that need one. */
export function moduleContexts(shell: Shell) {
  const { host, data, folders, vault, log } = shell;
  const ctx: ModuleContext = {
    ...data,
    handle: shell.channels.handle,
    app: host,
    seal: host.seal,
    shell: host,
    dialogs: host,
    log,
    toWin: shell.toWin,
    prefs: shell.file.prefs,
    inModels: (path) => inDir(folders.MODELS_DIR(), path),
    jobDir: (task) => jobDir(folders.MODELS_DIR(), task),
    MODELS_DIR: folders.MODELS_DIR,
    edits: shell.edits,
    editErr: (error) => ({ ok: false, error: error instanceof Error ? error.message : String(error) }),
    ensureEngine: () => Promise.reject(new Error('The 3D engine is not available in this version yet.')),
    onPageReset: shell.pageWork.onReset,
  };
  const reader = (allowed: (name: string) => boolean) => (name: string) =>
    allowed(name) ? savedKey(vault, name as KeyName) : '';

  const forAi: AiContext = { ...ctx, key: (name) => savedKey(vault, name) };
  const own: Record<string, ModuleContext> = {
    research: { ...ctx, keyFor: reader((name) => name === 'perplexity' || name === 'gemini') },
    helper: { ...ctx, aiKey: reader(isProvider) },
    watch: { ...ctx, aiKey: reader(isProvider) },
  };
  return { forAi, forModule: (name: string) => own[name] ?? ctx };
}
