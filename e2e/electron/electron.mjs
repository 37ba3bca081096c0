// Stands in for Electron's module, with just enough for Pelmora's back end to run without a window. As in Electron,
// values are copied between the back end and the page, so values that can't be copied cause an error here too.
import { EventEmitter } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { compileFunction } from 'node:vm';

const { dataDir, version } = globalThis.standIn;
/** The back end's requests to the system, each with a name and its arguments. */
export const did = [];
const note =
  (name, answer) =>
  (...args) => {
    did.push([name, ...args]);
    return answer;
  };
const refusable = (more = {}) => ({
  ...more,
  defaultPrevented: false,
  preventDefault() {
    this.defaultPrevented = true;
  },
});

const windows = new Set();
const folders = { userData: join(dataDir, 'Pelmora'), temp: join(dataDir, 'temp') };

class App extends EventEmitter {
  isPackaged = true;
  commandLine = { appendSwitch() {} };
  ready = new Promise((done) => (this.isReady = done));
  getVersion = () => version;
  getPath = (name) => folders[name] ?? join(dataDir, name);
  setPath = (name, dir) => (folders[name] = dir);
  requestSingleInstanceLock = () => true;
  whenReady = () => this.ready;
  relaunch = note('relaunch');
  setAppUserModelId = note('app id');
  setLoginItemSettings = note('login item');
  getLoginItemSettings = () => ({ launchItems: [{ enabled: false }] });
  moveToApplicationsFolder = () => false;
  exit = (code) => process.exit(code);
  quit() {
    if (this.quitting || this.ended) return;
    this.quitting = true;
    const first = refusable();
    this.emit('before-quit', first);
    if (!first.defaultPrevented) for (const window of windows) window.close();
    const last = refusable();
    if (!first.defaultPrevented && windows.size === 0) this.emit('will-quit', last);
    this.quitting = false;
    if (first.defaultPrevented || windows.size > 0 || last.defaultPrevented) return;
    this.ended = true;
    setImmediate(() => process.exit(0));
  }
}
export const app = new App();

export const ipcMain = Object.assign(new EventEmitter(), {
  answers: new Map(),
  handle: (channel, f) => ipcMain.answers.set(channel, f),
});

/** Returns the page's side of the connection. */
function rendererOf(webContents) {
  const event = () => ({ sender: webContents, senderFrame: webContents.mainFrame });
  return Object.assign(new EventEmitter(), {
    async invoke(channel, ...args) {
      const answer = ipcMain.answers.get(channel);
      if (!answer) throw new Error(`No handler registered for '${channel}'`);
      return structuredClone(await answer(event(), ...structuredClone(args)));
    },
    sendSync(channel, ...args) {
      const asked = event();
      ipcMain.emit(channel, asked, ...structuredClone(args));
      return structuredClone(asked.returnValue);
    },
    send: (channel, ...args) => void ipcMain.emit(channel, event(), ...structuredClone(args)),
  });
}

/** Copies what the bridge offers to the page, and all values that pass through its functions. */
function bridged(value) {
  if (typeof value === 'function') return (...args) => bridged(value(...args.map(bridged)));
  if (value instanceof Promise)
    return value.then(bridged, (error) => Promise.reject(new Error(error?.message)));
  if (Array.isArray(value)) return value.map(bridged);
  if (value === null || typeof value !== 'object' || ArrayBuffer.isView(value)) return structuredClone(value);
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, bridged(member)]));
}

class WebContents extends EventEmitter {
  session = session.defaultSession;
  mainFrame = { url: '', isDestroyed: () => false, send: (...args) => this.send(...args) };
  renderer = rendererOf(this);
  page = {};
  setWindowOpenHandler() {}
  reload() {}
  send(channel, ...args) {
    this.renderer.emit(channel, {}, ...structuredClone(args));
  }
}

export class BrowserWindow extends EventEmitter {
  webContents = new WebContents();
  gone = false;
  constructor(options) {
    super();
    this.options = options;
    windows.add(this);
  }
  async loadFile(file) {
    const { webContents, options } = this;
    webContents.mainFrame.url = pathToFileURL(file).href;
    const { preload, additionalArguments = [] } = options.webPreferences;
    const electron = {
      ipcRenderer: webContents.renderer,
      contextBridge: { exposeInMainWorld: (name, api) => (webContents.page[name] = bridged(api)) },
    };
    const surroundings = { platform: process.platform, argv: additionalArguments };
    const bridge = compileFunction(readFileSync(preload, 'utf8'), ['require', 'process', 'navigation']);
    bridge(() => electron, surroundings, new EventTarget());
    webContents.emit('did-finish-load');
    await globalThis.standIn.onPage(webContents.page, this);
  }
  loadURL = async () => {};
  close() {
    const event = refusable();
    this.emit('close', event);
    if (!event.defaultPrevented) this.destroy();
  }
  destroy() {
    this.gone = true;
    windows.delete(this);
    this.emit('closed');
    if (windows.size > 0 || app.quitting || app.ended) return;
    if (!app.emit('window-all-closed')) app.quit();
  }
  isDestroyed = () => this.gone;
  isMinimized = () => false;
  isMaximized = () => false;
  isVisible = () => did.some(([what]) => what === 'show');
  isFocused = () => false;
  getNormalBounds = () => ({ x: 0, y: 0, width: 1000, height: 700 });
  isFullScreen = () => this.full === true;
  setFullScreen(full) {
    this.full = full;
    did.push([full ? 'fills the screen' : 'leaves the full screen']);
    if (!full) this.emit('leave-full-screen');
  }
  removeMenu() {}
  show = note('show');
  focus() {}
  hide = note('hide');
  maximize = note('maximize');
}

const permissions = { setPermissionRequestHandler() {}, setPermissionCheckHandler() {} };
export const session = {
  defaultSession: { ...permissions, resolveProxy: async () => 'DIRECT' },
  fromPartition: () => ({
    ...permissions,
    protocol: { handle() {} },
    webRequest: { onBeforeRequest() {} },
  }),
};
export const autoUpdater = Object.assign(new EventEmitter(), {
  quitAndInstall() {
    autoUpdater.emit('before-quit-for-update');
    for (const window of windows) window.close();
    // If the application has already quit, the update isn't installed.
    if (!app.ended) did.push(['installs the update']);
    app.quit();
  },
});
export const dialog = {
  showMessageBox: note('message', Promise.resolve({ response: 0 })),
  showMessageBoxSync: note('message', 0),
  showOpenDialog: async () => ({ filePaths: [] }),
  showSaveDialog: async () => ({ filePath: '' }),
};
export const Menu = { buildFromTemplate: (items) => ({ items }), setApplicationMenu() {} };
export class Notification extends EventEmitter {
  static isSupported = () => true;
  static handleActivation() {}
  show() {}
}
export const powerMonitor = new EventEmitter();
export const protocol = { registerSchemesAsPrivileged() {} };
export const safeStorage = {
  isEncryptionAvailable: () => true,
  encryptString: (text) => Buffer.from(text).map((byte) => byte ^ 90),
  decryptString: (bytes) => Buffer.from(bytes.map((byte) => byte ^ 90)).toString(),
};
const screenArea = { id: 1, workArea: { x: 0, y: 0, width: 1920, height: 1040 } };
export const screen = { getPrimaryDisplay: () => screenArea, getAllDisplays: () => [screenArea] };
export const shell = {
  openExternal: async () => {},
  openPath: async () => '',
  showItemInFolder() {},
  trashItem: async () => {},
};
export class Tray extends EventEmitter {
  constructor(icon) {
    super();
    readFileSync(icon);
  }
  setToolTip() {}
  setContextMenu() {}
  displayBalloon() {}
}
