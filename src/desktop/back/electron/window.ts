import { app, autoUpdater, BrowserWindow, dialog, shell } from 'electron';
import type { HostWindow, WindowOptions } from '../host.js';
import { addEditMenu, addZoomKeys } from './comforts.js';
import { boxOptions, ownDialogs } from './dialogs.js';
import { pageOf, preload } from './page.js';

export function openWindow(o: WindowOptions): HostWindow {
  const window = new BrowserWindow({
    ...o.bounds,
    minWidth: o.minWidth,
    minHeight: o.minHeight,
    title: o.title,
    icon: o.icon,
    backgroundColor: o.background,
    show: false,
    // A start in the tray is hidden from the first moment, so that the page doesn't draw for nobody.
    paintWhenInitiallyHidden: false,
    autoHideMenuBar: true,
    webPreferences: {
      preload: preload(o.bridge),
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      spellcheck: true,
      additionalArguments: o.uiPlatform ? [`--plm-ui-platform=${o.uiPlatform}`] : [],
    },
  });
  ownDialogs(window);
  window.removeMenu();
  const { webContents } = window;
  addEditMenu(webContents);
  addZoomKeys(webContents);

  const outside = (url: string): void => {
    if (url.startsWith('https://')) shell.openExternal(url).catch(() => {});
  };
  webContents.setWindowOpenHandler(({ url }) => {
    outside(url);
    return { action: 'deny' };
  });
  webContents.on('will-navigate', (event) => {
    if (o.isPage(event.url)) return;
    event.preventDefault();
    outside(event.url);
  });

  let quitting = false;
  let onClose: () => 'close' | 'keep' = () => 'close';
  /** The Mac's installer closes the windows, and then quits in its own way to start the new version. */
  let updating = false;
  app.on('before-quit', () => (quitting = true));
  if (process.platform === 'darwin')
    autoUpdater.on('before-quit-for-update', () => (quitting = updating = true));
  webContents.on('will-prevent-unload', (event) => {
    window.show();
    if (dialog.showMessageBoxSync(window, boxOptions(o.leave)) === 0) {
      quitting = updating = false;
      o.onKept();
    } else event.preventDefault();
  });
  window.on('close', (event) => {
    if (!quitting && onClose() === 'keep') event.preventDefault();
  });
  // A hidden page may still be open, so Electron wouldn't quit by itself.
  window.on('closed', () => updating || app.quit());

  void window.loadFile(o.page);
  return Object.assign(pageOf(window), {
    show() {
      if (window.isMinimized()) window.restore();
      window.show();
      window.focus();
    },
    hide: () => window.hide(),
    maximize: () => window.maximize(),
    reload: () => webContents.reload(),
    state: () => ({
      bounds: window.getBounds(),
      visible: window.isVisible(),
      focused: window.isFocused(),
      minimized: window.isMinimized(),
      maximized: window.isMaximized(),
    }),
    onMoved: (f: () => void) => void window.on('move', f).on('resize', f),
    // A page that isn't painted while hidden never becomes "ready to show".
    onReady: (f: () => void) => void webContents.once('did-finish-load', f),
    onSystemEnds: (f: () => void) => void window.on('query-session-end', f).on('session-end', f),
    onClose(f: () => 'close' | 'keep') {
      onClose = f;
    },
  });
}
