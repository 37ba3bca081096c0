import { existsSync } from 'node:fs';
import { hostname } from 'node:os';
import { answerPage, type Log } from '../../base/back/context.js';
import { inDir } from '../../base/back/in_dir.js';
import { userErr } from '../../base/back/plain_errors.js';
import { ownTemp } from '../../base/back/work_folder.js';
import { text } from '../../base/core/read.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { enabled as reportAiEnabled } from '../../report_ai/back/api.js';
import { APP, PREFS } from '../core/channels.js';
import type { Channels } from './channels.js';
import type { Folders } from './folders.js';
import { applyLoginItem, chosenPrefs, startAtLogin, type PrefsFile } from './prefs.js';

const NOT_KEPT = "Pelmora couldn't save its own settings. Try again, or restart Pelmora.";
const DATA_PLACE = "Pelmora's data folder";

/** Handles the page's calls about the application itself and about its preferences. */
export function answerApp(
  channels: Channels,
  host: DesktopHost,
  folders: Folders,
  file: PrefsFile,
  log: Log,
  store: boolean,
): void {
  answerPage(channels, APP, {
    info: () => ({
      version: host.version,
      packaged: host.packaged,
      pcName: hostname(),
      store,
      reportAi: reportAiEnabled(store),
    }),
    async open(url) {
      if (typeof url === 'string' && url.startsWith('https://')) await host.openExternal(url);
    },
    showFile(path) {
      const roots = [folders.PELMORA(), ownTemp('pelmora-slicer'), ownTemp('pelmora-print')];
      const real = roots.map((root) => inDir(root, path)).find((found) => found !== null);
      if (!real || !existsSync(real)) return { ok: false };
      host.showInFolder(real);
      return { ok: true };
    },
    log(message) {
      log('page', text(message).slice(0, 2000));
      return true;
    },
  });

  answerPage(channels, PREFS, {
    get: () => file.shown(),
    set(given) {
      try {
        const chosen = chosenPrefs(given);
        // Settings sends all preferences with every save. Only a changed `startAtLogin` is a new choice, which may turn
        // on a login item that the owner turned off in the system's settings.
        const changed = startAtLogin(chosen) !== startAtLogin(file.prefs());
        file.change(chosen);
        applyLoginItem(host, chosen, store, changed);
      } catch (error) {
        return { ok: false as const, error: userErr(log, 'prefs:set', error, NOT_KEPT, DATA_PLACE) };
      }
      return file.prefs();
    },
  });
}
