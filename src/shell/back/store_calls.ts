import { answerPage, type Log } from '../../base/back/context.js';
import type { DataFolder } from '../../base/back/data_folder.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { check, decline, stage, unstage, type Applied, type StorePaths } from '../../ms_store/back/api.js';
import { STORE } from '../../ms_store/core/channels.js';
import type { Channels } from './channels.js';
import type { Restart } from './window/restart.js';
import type { MainWindow } from './window/window.js';

const STARTUP_SETTINGS_URI = 'ms-settings:startupapps';
/** Milliseconds: long enough to read the last message. */
const BEFORE_RESTART = 1200;

/**
 * Handles the calls that only the Microsoft Store build supports: its startup settings, and copying the office of a
 * Pelmora that was installed by download.
 */
export function answerStore(
  channels: Channels,
  host: DesktopHost,
  data: DataFolder,
  window: MainWindow,
  { store, oldData }: StorePaths,
  applied: Applied | null,
  mayEnd: () => Promise<boolean>,
  restart: Restart,
  log: Log,
): void {
  let news = applied;
  let copying = false;

  answerPage(channels, STORE, {
    async startupSettings() {
      if (!store) return { ok: false };
      try {
        await host.openExternal(STARTUP_SETTINGS_URI);
        return { ok: true };
      } catch (error) {
        log('startup settings', error);
        return { ok: false };
      }
    },
    async importCheck(force) {
      if (!store) return { offer: false };
      const offer = await check(oldData, data.DATA(), force === true);
      if (!news) return offer;
      const { copied, skipped, failed } = news;
      news = null;
      return {
        ...offer,
        imported: { copied: copied.length, skipped: skipped.length, failed: failed.length },
      };
    },
    async importRun() {
      if (!store) return { ok: false };
      if (copying) return { ok: false, error: 'Your office is already being copied.' };
      copying = true;
      try {
        // The owner is asked first, because the restart ends all running work and the copy can't be undone.
        if (!(await mayEnd()))
          return { ok: false, error: 'Nothing was copied. Try again when the work is done.' };
        const answer = await stage({
          oldDir: oldData,
          newDir: data.DATA(),
          now: Date.now(),
          onProgress: (progress) => window.toWin(STORE.onImportProgress, progress),
        });
        if (!answer.ok) return answer;
        const [copied, skipped] = [answer.copied.length, answer.skipped.length];
        log(`store import staged: ${copied} items, ${skipped} skipped`);
        setTimeout(startAgain, BEFORE_RESTART);
        return { ok: true, copied, skipped };
      } finally {
        copying = false;
      }
    },
    importDecline: () => ({ ok: store && decline(data.DATA(), Date.now()) }),
  });

  function startAgain(): void {
    const relaunches = host.packaged || process.env.PLM_TEST_STORE_RELAUNCH === '1';
    // If the owner keeps Pelmora open instead, the next start must not replace this office with the copied one.
    restart.quit(relaunches ? undefined : () => {}, () => unstage(data.DATA()));
  }
}
