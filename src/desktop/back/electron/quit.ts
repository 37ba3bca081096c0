import { app, autoUpdater, powerMonitor } from 'electron';
import type { DesktopHost } from '../host.js';

const SHUTDOWN = 60_000;

/** Nobody has to be asked any more whether Pelmora may end. */
let agreed = false;
let mayQuit = () => true;
const beginnings: (() => void)[] = [];

export function watchQuits(): void {
  app.on('before-quit', (event) => {
    if (agreed || mayQuit()) begin();
    else event.preventDefault();
  });
  // A Mac's installer closes the windows before it asks to quit, and then starts the new version.
  if (process.platform === 'darwin') autoUpdater.on('before-quit-for-update', begin);
  // A Mac that shuts down asks to quit as well. Nobody may be there to answer. Another application may still keep it on.
  void app.whenReady().then(() =>
    powerMonitor.on('shutdown', () => {
      agreed = true;
      setTimeout(stay, SHUTDOWN).unref();
    }),
  );
  // Otherwise Electron would quit as soon as no window is open: on a Mac before the installer could start the new
  // version, and anywhere when a hidden page ends first. The window's own end quits.
  app.on('window-all-closed', () => {});
}

function begin(): void {
  agreed = true;
  for (const f of beginnings) f();
}

/** The owner keeps the page open after all. */
export function stay(): void {
  agreed = false;
}

export const quits: Pick<DesktopHost, 'quit' | 'onBeforeQuit' | 'onSystemQuit'> = {
  quit() {
    agreed = true;
    app.quit();
  },
  onBeforeQuit: (f) => void beginnings.push(f),
  onSystemQuit: (f) => void (mayQuit = f),
};
