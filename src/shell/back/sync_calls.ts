import { createHash } from 'node:crypto';
import { answerPage, type Log } from '../../base/back/context.js';
import type { DataFolder } from '../../base/back/data_folder.js';
import { makerApi } from '../../base/back/maker.js';
import { text } from '../../base/core/read.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { createSync, type AskAnswer, type Sync } from '../../sync/back/api.js';
import { SYNC } from '../../sync/core/channels.js';
import type { Channels } from './channels.js';
import type { Folders } from './folders.js';
import { deviceSecret, maySync, newDevice, type PrefsFile } from './prefs.js';
import type { Vault } from './vault.js';
import type { Restart } from './window/restart.js';
import type { MainWindow } from './window/window.js';

const ASK_LIMIT = 20_000;
const QUIT_LIMIT = 4000;
const CHOICES = ['remove', 'restore', 'accept', 'keep'];

type Page = Pick<MainWindow, 'isOpen' | 'toWin'>;

export function openSync(
  host: DesktopHost,
  data: DataFolder,
  folders: Folders,
  file: PrefsFile,
  vault: Vault,
  page: Page,
  ask: OfficeAsk,
  log: Log,
): Sync {
  return createSync({
    DATA: data.DATA,
    docsRoot: folders.PELMORA,
    libRoot: folders.LIB_PHOTOS,
    host: () => computerId(deviceSecret(data)),
    newHost() {
      newDevice(data);
      // The paired phones belong to the other computer that had this id. Otherwise both computers would do the phones'
      // tasks.
      vault.update((secrets) => {
        delete secrets.phones;
        delete secrets.installToken;
      });
    },
    code() {
      const secrets = vault.readFine();
      return secrets && text(secrets.syncCode);
    },
    setCode: (code) => vault.edit((secrets) => (secrets.syncCode = code)),
    api: () => makerApi(host.packaged),
    log,
    prefs: file.known,
    savePrefs: file.change,
    trash: (path) => host.trash(path),
    toPage: page.toWin,
    askPage: ask.askPage,
  });
}

/** Returns the id that names this computer in schedules. The device secret can't be computed from it. */
function computerId(device: string): string {
  return createHash('sha256').update(`pelmora computer ${device}`).digest('hex').slice(0, 12);
}

type Answer = Exclude<AskAnswer, 'no-window'>;

interface OfficeAsk {
  /** Asks the page to release its office. `apply` then writes another office, or returns 'stale' if it must not. */
  askPage: (apply: () => 'applied' | 'stale') => Promise<AskAnswer>;
  /** Takes the page's answer to such a question. */
  ready: (id: unknown, isReady: unknown) => Answer | 'gone';
}

export function officeAsk(
  page: Page,
  log: Log,
  later: (f: () => void, ms: number) => () => void = (f, ms) => {
    const id = setTimeout(f, ms);
    return () => clearTimeout(id);
  },
): OfficeAsk {
  const open = new Map<unknown, (isReady: boolean) => Answer>();
  let asked = 0;

  return {
    async askPage(apply) {
      if (!page.isOpen()) return 'no-window';
      const id = ++asked;
      return new Promise((resolve) => {
        const cancel = later(() => {
          open.delete(id);
          resolve('busy');
        }, ASK_LIMIT);
        open.set(id, (isReady) => {
          cancel();
          open.delete(id);
          const answer = isReady ? tryApply(apply) : 'busy';
          resolve(answer);
          return answer;
        });
        page.toWin(SYNC.onOffice, { id });
      });
    },
    ready: (id, isReady) => open.get(id)?.(isReady === true) ?? 'gone',
  };

  function tryApply(apply: () => 'applied' | 'stale'): Answer {
    try {
      return apply();
    } catch (error) {
      log('sync apply', error);
      return 'stale';
    }
  }
}

export function answerSync(
  channels: Pick<Channels, 'handle'>,
  sync: Sync,
  ask: OfficeAsk,
  mayEnd: () => Promise<boolean>,
  restart: Restart,
): void {
  answerPage(channels, SYNC, {
    status: () => sync.status(),
    set: (on) => sync.setOn(on === true),
    async now() {
      await sync.now();
      return sync.status();
    },
    join: (code) => sync.join(text(code).slice(0, 64)),
    code: () => sync.code(),
    mass: (choice) => sync.mass(CHOICES.includes(text(choice)) ? text(choice) : ''),
    startOver: () => sync.startOver(),
    officeReady: ask.ready,
    async restart() {
      if (await mayEnd()) restart.quit();
      return true as const;
    },
  });
}

/** Delays the first quit for a moment, so that the other computers get the last changes. */
export function sendLastChanges(
  host: Pick<DesktopHost, 'onWillQuit' | 'quit'>,
  data: DataFolder,
  sync: Pick<Sync, 'stop' | 'flush'>,
): void {
  let isDelayed = false;
  host.onWillQuit((delay) => {
    if (isDelayed || !maySync(data)) return;
    isDelayed = true;
    delay();
    sync.stop();
    const quit = () => host.quit();
    sync.flush(QUIT_LIMIT).then(quit, quit);
  });
}
