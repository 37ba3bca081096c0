import { app, Menu, Notification, safeStorage, screen, shell } from 'electron';
import type { MenuItemConstructorOptions } from 'electron';
import { join } from 'node:path';
import { PlainError } from '../../../base/core/plain_error.js';
import { NO_PROGRAM, type DesktopHost, type Sealing } from '../host.js';
import { fileSealing } from '../file_seal.js';
import { calls } from './calls.js';
import { dialogs } from './dialogs.js';
import { folder } from './folders.js';
import { openHidden, privateScheme } from './hidden.js';
import { setLoginItem } from './login_item.js';
import { takeMacUpdate } from './mac_update.js';
import { followSystemProxy, trustSystemCertificates } from './network.js';
import { printPdf } from './pdf.js';
import { permitPages } from './permissions.js';
import { quits, watchQuits } from './quit.js';
import { showTray } from './tray.js';
import { openWindow } from './window.js';

export function electronHost(): DesktopHost {
  const { PELMORA_DATA, PELMORA_DOCUMENTS } = process.env;
  // A demo or a test uses folders of its own.
  const own = app.isPackaged ? undefined : PELMORA_DATA;
  if (own) app.setPath('userData', own);
  if (own && PELMORA_DOCUMENTS) app.setPath('documents', PELMORA_DOCUMENTS);

  // Every feature that starts programs listens for the end of Pelmora. Node reports more than ten listeners as a leak.
  app.setMaxListeners(0);

  watchQuits();
  trustSystemCertificates();
  void app.whenReady().then(followSystemProxy);

  // Agents have to keep working while the window is hidden. Turning off the throttling of the window itself would also
  // allow that, but then the page would never learn that it is hidden, and would keep drawing.
  app.commandLine.appendSwitch('disable-background-timer-throttling');
  app.commandLine.appendSwitch('disable-renderer-backgrounding');

  return {
    runtime: `Electron ${process.versions.electron}`,
    version: app.getVersion(),
    packaged: app.isPackaged,
    // The system's locale may end in something like "@latin", which no formatter accepts.
    locale: () => app.getSystemLocale().replace(/@.*/, ''),
    path: folder,
    setPath(name, dir) {
      app.setPath(name, dir);
      if (name === 'userData') app.setPath('sessionData', dir);
    },
    lock(onSecond) {
      app.on('second-instance', onSecond);
      return app.requestSingleInstanceLock();
    },
    privateScheme,
    ready: () => app.whenReady(),

    ...quits,
    // Starts without --hidden, because the owner is waiting for the window.
    relaunch: () => app.relaunch({ args: process.argv.slice(1).filter((arg) => arg !== '--hidden') }),
    exit: (code) => app.exit(code),
    onWillQuit: (f) => void app.on('will-quit', (event) => f(() => event.preventDefault())),
    onActivate(f) {
      app.on('activate', f);
      // This includes notifications that an earlier run left in the notification center.
      if (process.platform === 'win32') Notification.handleActivation(f);
    },
    onChildGone: (f) => void app.on('child-process-gone', (_event, { type, ...ending }) => f(type, ending)),

    ...calls,
    openWindow,
    openHidden,
    workAreas() {
      const primary = screen.getPrimaryDisplay();
      const others = screen.getAllDisplays().filter(({ id }) => id !== primary.id);
      return [primary, ...others].map(({ workArea }) => workArea);
    },
    allowCamera: permitPages,

    ...dialogs,
    notify(o) {
      if (!Notification.isSupported()) return false;
      const notification = new Notification({
        title: o.title,
        body: o.body,
        silent: o.silent,
        ...(o.urgent && { urgency: 'critical', timeoutType: 'never' }),
      });
      shown.add(notification);
      // A notification that timed out is still in the notification center, and may be clicked hours later.
      notification.on('close', ({ reason }) => reason === 'timedOut' || shown.delete(notification));
      notification.on('click', () => {
        shown.delete(notification);
        o.onClick?.();
      });
      notification.show();
      return true;
    },
    tray: showTray,

    openExternal: (url) => shell.openExternal(url),
    async openPath(path) {
      const cause = await shell.openPath(path);
      if (cause) throw new PlainError(NO_PROGRAM, { cause });
    },
    showInFolder: (path) => shell.showItemInFolder(path),
    trash: (path) => shell.trashItem(path),
    seal: own ? fileSealing(() => join(own, 'seal.key')) : systemSealing,
    printPdf,

    loginItem: setLoginItem,
    openedAtLogin: () => process.platform === 'darwin' && app.getLoginItemSettings().wasOpenedAtLogin,
    appId: (id) => app.setAppUserModelId(id),
    macMenu: (template) =>
      Menu.setApplicationMenu(Menu.buildFromTemplate(template as MenuItemConstructorOptions[])),
    moveToApplications: () => (process.platform === 'darwin' ? app.moveToApplicationsFolder() : null),
    takeMacUpdate,
  };
}

/**
 * Keeps a reference to each notification that can still be clicked. Without one, it would be garbage-collected, and a
 * click would do nothing.
 */
const shown = new Set<Notification>();

const systemSealing: Sealing = {
  available: () => safeStorage.isEncryptionAvailable(),
  seal: (text) => safeStorage.encryptString(text),
  unseal: (bytes) => safeStorage.decryptString(Buffer.from(bytes)),
};
