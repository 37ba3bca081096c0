import { mkdirSync } from 'node:fs';
import { hostname } from 'node:os';
import { answerPage, type Log } from '../../../base/back/context.js';
import type { DataFolder } from '../../../base/back/data_folder.js';
import { plain, userErr } from '../../../base/back/plain_errors.js';
import { userPath } from '../../../base/back/platform.js';
import type { Fields } from '../../../base/core/result.js';
import type { DesktopHost } from '../../../desktop/back/api.js';
import { BACKUPS, STATE } from '../../core/channels.js';
import { heldIn } from '../../../sync/back/api.js';
import { archiveItems } from './archive.js';
import { backupParts, lostWith, putBack } from './backup_parts.js';
import { pickBackup, saveBackup, saveText } from './backups.js';
import type { Channels } from '../channels.js';
import type { Folders } from '../folders.js';
import type { StateFile } from './state_file.js';
import { maySync } from '../prefs.js';
import type { UnderWayFile } from './under_way.js';
import { DATA_FILES, type KeptFile } from '../../core/data_files.js';

const SYNCED = DATA_FILES.filter((file: KeptFile) => file.sync);

/** Handles the page's calls about the office file, its backups and the Inbox archive. */
export function answerOffice(
  channels: Channels,
  host: DesktopHost,
  folders: Folders,
  state: StateFile,
  underWay: UnderWayFile,
  data: DataFolder,
  log: Log,
): void {
  const reported = new Set<KeptFile>();
  let picked: Fields = {};

  channels.handleSync(STATE.load.channel, null, () => state.load());
  channels.handleSync(STATE.saveNow.channel, false, (text) => {
    try {
      state.saveNow(text);
      return true;
    } catch (error) {
      log('state save-now', error);
      return false;
    }
  });

  answerPage(channels, STATE, {
    async save(text) {
      try {
        await state.save(text);
        return { ok: true };
      } catch (error) {
        log('state save', error);
        return { ok: false, error: plain(error) };
      }
    },
    held: () => heldIn(data.DATA(), SYNCED),
    damaged() {
      const owners = DATA_FILES.filter((file) => file.damaged && !reported.has(file));
      const found = data.damaged(owners);
      for (const file of found) reported.add(file);
      return found.map((file) => file.damaged!);
    },
    archive(items) {
      try {
        const dir = folders.ARCHIVE_DIR();
        archiveItems(dir, items, maySync(data) ? hostname() : '');
        return { ok: true, dir };
      } catch (error) {
        const sorry =
          "Older results couldn't be moved to the Inbox archive. They stay in your inbox for now.";
        return {
          ok: false,
          error: userErr(log, 'archive', error, sorry, userPath(['Pelmora', 'Inbox archive'])),
        };
      }
    },
    async openArchive() {
      mkdirSync(folders.ARCHIVE_DIR(), { recursive: true });
      await host.openPath(folders.ARCHIVE_DIR());
      return true as const;
    },
    underWay: underWay.read,
    noteUnderWay: underWay.write,
  });

  answerPage(channels, BACKUPS, {
    backup: (text) => saveBackup(host, log, text, data.paths, () => backupParts(data)),
    async restore() {
      const answer = await pickBackup(host, log);
      if (!answer.ok) return answer;
      picked = answer.backup;
      return { ok: true, at: picked.at as number | string, lost: lostWith(picked, data.DATA()) };
    },
    putBack() {
      try {
        putBack(picked, data.DATA(), state);
        return { ok: true };
      } catch (error) {
        return { ok: false, error: userErr(log, 'put back', error, undefined, "the app's data folder") };
      }
    },
    save: (name, text) => saveText(host, log, name, text),
  });
}
