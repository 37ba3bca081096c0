import { existsSync } from 'node:fs';
import type { AiContext } from '../../ai/back/api.js';
import type { KeyName } from '../../ai/core/providers.js';
import type { Log, ModuleContext } from '../../base/back/context.js';
import type { DataFolder } from '../../base/back/data_folder.js';
import { inDir } from '../../base/back/in_dir.js';
import { userErr } from '../../base/back/plain_errors.js';
import { text } from '../../base/core/read.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import type { Channels } from './channels.js';
import type { Folders } from './folders.js';
import { jobDir } from './job_dir.js';
import { savedKey } from './keys.js';
import { MODULES } from './modules.js';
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
  showWindow: () => void;
}

/** Creates what each feature may use of the shell. */
export function moduleContexts(shell: Shell) {
  const { host, data, folders, vault, log } = shell;
  /**
   * An open model may still name a file by its path from before OneDrive moved Documents. But if something exists at
   * that path, it is a different file, such as a copy on a USB drive.
   */
  const inside = (folder: string, path: unknown) =>
    inDir(folder, path) ?? (existsSync(text(path)) ? null : inDir(folder, data.paths.fromFile(path)));
  const ctx: Omit<ModuleContext, 'keyFor'> = {
    ...data,
    handle: shell.channels.handle,
    app: host,
    seal: host.seal,
    shell: host,
    dialogs: host,
    notify: (notice) =>
      host.notify({
        ...notice,
        onClick() {
          shell.showWindow();
          notice.onClick?.();
        },
      }),
    log,
    toWin: shell.toWin,
    prefs: shell.file.prefs,
    inModels: (path) => inside(folders.MODELS_DIR(), path),
    inPictures: (path) => inside(folders.PICS_DIR(), path),
    jobDir: (task) => jobDir(folders.MODELS_DIR(), task),
    MODELS_DIR: folders.MODELS_DIR,
    edits: shell.edits,
    editErr: (error) => ({ ok: false, error: userErr(log, 'editor', error) }),
    // Imported only here, so that Pelmora can start even if the engine's code is missing.
    ensureEngine: async (...args) => (await import('../../engine/back/api.js')).ensureEngine(...args),
    onPageReset: shell.pageWork.onReset,
  };
  const key = (name: KeyName) => savedKey(vault, name);
  const forAi: AiContext = { ...ctx, key };
  const forModule = (module: string): ModuleContext => ({
    ...ctx,
    keyFor(name) {
      const allowed = MODULES[module]?.find((keyName) => keyName === name);
      return allowed ? key(allowed) : '';
    },
  });
  return { forAi, forModule };
}
