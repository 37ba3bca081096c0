import { autoUpdater, BrowserWindow, dialog, shell } from 'electron';
import type { HostWindow, WindowOptions } from '../host.js';
import { addEditMenu, addZoomKeys } from './comforts.js';
import { boxOptions, ownDialogs } from './dialogs.js';
import { pageOf, preload } from './page.js';
import { quits, stay } from './quit.js';

export function openWindow(o: WindowOptions): HostWindow {
  const window = new BrowserWindow({
    ...o.bounds,
    minWidth: o.minWidth,
    minHeight: o.minHeight,
    title: o.title,
    icon: o.icon,
    backgroundColor: o.background,
    show: false,
    // Otherwise the page would draw while Pelmora starts in the tray, where nobody sees it.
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
  /** Whether the Mac's installer is closing the windows. It then quits in its own way, to start the new version. */
  let updating = false;
  quits.onBeforeQuit(() => (quitting = true));
  if (process.platform === 'darwin') autoUpdater.on('before-quit-for-update', () => (updating = true));
  webContents.on('will-prevent-unload', (event) => {
    window.show();
    if (dialog.showMessageBoxSync(window, boxOptions(o.leave)) === 0) {
      quitting = updating = false;
      stay();
      o.onKept();
    } else event.preventDefault();
  });
  window.on('close', (event) => {
    if (!quitting && onClose() === 'keep') event.preventDefault();
  });
  window.on('closed', () => updating || quits.quit());

  /** Call this only after leaving full screen. Otherwise a Mac would leave a black screen in place of the window. */
  const hide = () => window.hide();

  void window.loadFile(o.page);
  return Object.assign(pageOf(window), {
    show() {
      window.off('leave-full-screen', hide);
      if (window.isMinimized()) window.restore();
      window.show();
      window.focus();
    },
    hide() {
      if (!window.isFullScreen()) return hide();
      window.once('leave-full-screen', hide);
      window.setFullScreen(false);
    },
    maximize: () => window.maximize(),
    reload: () => webContents.reload(),
    state: () => ({
      bounds: window.getNormalBounds(),
      visible: window.isVisible(),
      focused: window.isFocused(),
      minimized: window.isMinimized(),
      maximized: window.isMaximized(),
    }),
    onMoved: (f: () => void) => void window.on('move', f).on('resize', f),
    // "ready-to-show" never fires for a page that isn't painted while it is hidden.
    onReady: (f: () => void) => void webContents.once('did-finish-load', f),
    onSystemEnds: (f: () => void) => void window.on('query-session-end', f).on('session-end', f),
    onClose(f: () => 'close' | 'keep') {
      onClose = f;
    },
  });
}
