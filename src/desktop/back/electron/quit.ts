import { app, autoUpdater, powerMonitor } from 'electron';
import type { DesktopHost } from '../host.js';

const SHUTDOWN = 60_000;

/** Whether Pelmora may end without asking anybody. */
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
  // A Mac that shuts down also asks to quit. No question is shown then, because nobody may be there to answer. Another
  // application may stop the shutdown, so after a minute, a quit shows its question again.
  void app.whenReady().then(() =>
    powerMonitor.on('shutdown', () => {
      agreed = true;
      setTimeout(stay, SHUTDOWN).unref();
    }),
  );
  // Without this listener, Electron would quit as soon as no window is open. On a Mac, that is before the installer can
  // start the new version. On any system, it would also happen when a hidden page ends first. Closing the main window
  // quits Pelmora instead.
  app.on('window-all-closed', () => {});
}

function begin(): void {
  agreed = true;
  for (const f of beginnings) f();
}

/** Call this when the owner keeps the page open after all. */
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
