/**
 * The only connection to the desktop: windows, tray, dialogs, and the encryption of secrets ("sealing"). It has two
 * implementations, one for Electron and one for an installed Chromium.
 */

import type { Paper } from '../../base/core/paper.js';

/** JSON values, with Uint8Array allowed anywhere inside. */
export type Wire = unknown;

/** The frame that sent a call. `url` is its `file:` address, which is the same on every host. */
export interface Caller {
  url: string;
  /** Whether this is the window's own page, not a frame inside it. */
  main: boolean;
  reply(channel: string, data?: Wire): void;
}
export interface Rect {
  x?: number;
  y?: number;
  width: number;
  height: number;
}
export interface Filter {
  name: string;
  extensions: string[];
}
export interface Box {
  type?: 'warning' | 'question' | 'info';
  title?: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultId?: number;
  cancelId?: number;
}
export type Gone = 'clean' | 'killed' | 'memory' | 'crashed';

/** What the system reports about a process that has ended. */
export interface Ending {
  reason: string;
  exitCode?: number;
}

export interface HostPage {
  /** Sends an event to the page. If the page is gone, the event is dropped. */
  send(channel: string, data?: Wire): void;
  /** Called at each load of the main document. */
  onLoading(f: () => void): void;
  onGone(f: (why: Gone, ending?: Ending) => void): void;
  destroy(): void;
  readonly destroyed: boolean;
}

export interface HostWindow extends HostPage {
  /** Shows the window, also if it was minimized, and gives it the focus. */
  show(): void;
  hide(): void;
  maximize(): void;
  reload(): void;
  /** While the window is maximized, `bounds` are those to which it will return. */
  state(): { bounds: Rect; visible: boolean; focused: boolean; minimized: boolean; maximized: boolean };
  onMoved(f: () => void): void;
  onReady(f: () => void): void;
  /**
   * Called when Windows shuts down or signs the owner out. It won't ask the application to quit, and there is little
   * time.
   */
  onSystemEnds(f: () => void): void;
  /** Called when the window is about to close, but not during quit(). */
  onClose(f: () => 'close' | 'keep'): void;
}

/**
 * A synchronous call without arguments that the page makes before anything else. To save time, a host may send the
 * result before the page asks for it.
 */
export interface Ahead {
  channel: string;
  /**
   * Called at each load of the page. Returns the result of the call, except for one member, which is the content of a
   * JSON file. If the page can't use that file, it makes the call after all. Null means that the result isn't known in
   * advance.
   */
  expected(): { answer: object; member: string; file: string } | null;
}

export interface WindowOptions {
  /** Paths of the page's HTML file and of the bridge script. */
  page: string;
  bridge: string;
  icon: string;
  title: string;
  background: string;
  bounds: Rect;
  minWidth: number;
  minHeight: number;
  uiPlatform?: string;
  ahead?: Ahead;
  /**
   * Whether an address is the window's own page. Navigation to any other is refused, and https links go to
   * openExternal.
   */
  isPage(url: string): boolean;
  /** The question to ask if the page refuses to be left. Button 0 keeps the page open. */
  leave: Box;
  onKept(): void;
}

export interface HiddenOptions {
  /**
   * An address in the private scheme. The page has no network access and no permissions, and what it stores stays in
   * memory.
   */
  url: string;
  bridge: string;
  serve(method: string, url: string): { status: number; headers: Record<string, string>; file?: string };
}

export interface Tray {
  balloon(title: string, text: string): void;
}

export interface Sealing {
  available(): boolean;
  seal(text: string): Uint8Array;
  unseal(bytes: Uint8Array): string;
}

export interface PdfOptions {
  paper: Paper;
  landscape?: boolean;
  background?: boolean;
  cssSize?: boolean;
  /** In inches. */
  margins?: { top: number; bottom: number; left: number; right: number };
}

export const NO_PROGRAM = 'No program to open that file was found. Show it in its folder instead.';

export interface DesktopHost {
  readonly runtime: string;
  readonly version: string;
  readonly packaged: boolean;
  /**
   * The locale for writing numbers, such as "de-DE". It follows the system's region, whatever language the system is
   * set to.
   */
  locale(): string;
  path(name: 'documents' | 'desktop' | 'downloads' | 'temp' | 'home' | 'userData'): string;
  setPath(name: 'temp' | 'userData', dir: string): void;
  /** Returns false if another copy uses this data folder. That copy is told about this start. */
  lock(onSecond: () => void): boolean;
  /** Call this before ready(). Returns the origin that pages of the scheme must use. */
  privateScheme(name: string): string;
  ready(): Promise<void>;

  quit(): void;
  relaunch(): void;
  exit(code: number): void;
  onBeforeQuit(f: () => void): void;
  /**
   * Called when the system, not quit(), asks the application to end, as a Mac's Dock does. If the function returns
   * false, Pelmora stays open and asks its owner first.
   */
  onSystemQuit(f: () => boolean): void;
  /** Called once all windows are closed. If `f` calls hold(), the process goes on until quit() is called again. */
  onWillQuit(f: (hold: () => void) => void): void;
  /** Called after a click on the Mac's Dock icon, or on a notification in Windows. */
  onActivate(f: () => void): void;
  onChildGone(f: (type: string, ending: Ending) => void): void;

  handle(channel: string, f: (from: Caller, ...args: Wire[]) => Wire): void;
  handleSync(channel: string, f: (from: Caller, ...args: Wire[]) => Wire): void;
  on(channel: string, f: (from: Caller, ...args: Wire[]) => void): void;

  openWindow(options: WindowOptions): HostWindow;
  openHidden(options: HiddenOptions): HostPage;
  /** The usable area of each screen, the primary one first. */
  workAreas(): Required<Rect>[];
  allowCamera(rule: (pageUrl: string, video: boolean, audio: boolean) => boolean): void;

  openFile(options: {
    title?: string;
    dir?: string;
    filters?: Filter[];
    folder?: boolean;
    many?: boolean;
  }): Promise<string[]>;
  saveFile(options: { title?: string; path?: string; filters?: Filter[] }): Promise<string | null>;
  ask(options: Box): Promise<number>;
  /** An urgent notification stays until the owner reacts to it, if the system supports that. */
  notify(options: {
    title: string;
    body: string;
    silent?: boolean;
    urgent?: boolean;
    onClick?(): void;
  }): boolean;
  tray(options: {
    icon: string;
    tooltip: string;
    menu: ({ label: string; click(): void } | null)[];
    click(): void;
  }): Tray | null;

  openExternal(url: string): Promise<void>;
  openPath(path: string): Promise<void>;
  showInFolder(path: string): void;
  trash(path: string): Promise<void>;
  readonly seal: Sealing;
  /** Scripts in the file aren't run. */
  printPdf(htmlFile: string, options: PdfOptions): Promise<Uint8Array>;

  /**
   * `chosen` means that the owner has just made this choice. Otherwise, a login item that they turned off in the
   * system's settings stays off.
   */
  loginItem(open: boolean, args: string[], chosen: boolean): void;
  openedAtLogin(): boolean;
  appId(id: string): void;
  macMenu(template: object[]): void;
  /** Returns null if this host doesn't support it. */
  moveToApplications(): boolean | null;
  /**
   * Passes the checked archive to the system, which installs it by the next start at the latest. The returned function
   * quits, installs the update, and starts Pelmora again.
   */
  takeMacUpdate(archive: string): Promise<() => void>;
}
