/** The one seam to the desktop: windows, tray, dialogs, secret sealing. Everything behind it is Electron's or Chromium's. */

import type { Paper } from '../../base/core/paper.js';

/** JSON values, with Uint8Array allowed anywhere inside. */
export type Wire = unknown;

/** The frame that sent a call. `url` is its `file:` address, the same on every host. */
export interface Caller {
  url: string;
  /** The window's own page, not a frame inside it. */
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

/** What the system says of a process that went away. */
export interface Ending {
  reason: string;
  exitCode?: number;
}

export interface HostPage {
  /** Dropped when the page is gone. */
  send(channel: string, data?: Wire): void;
  /** Each load of the main document. */
  onLoading(f: () => void): void;
  onGone(f: (why: Gone, ending?: Ending) => void): void;
  destroy(): void;
  readonly destroyed: boolean;
}

export interface HostWindow extends HostPage {
  /** Also restores and focuses. */
  show(): void;
  hide(): void;
  maximize(): void;
  reload(): void;
  /** `bounds`: also of a maximised window those that it goes back to. */
  state(): { bounds: Rect; visible: boolean; focused: boolean; minimized: boolean; maximized: boolean };
  onMoved(f: () => void): void;
  onReady(f: () => void): void;
  /** Windows shuts down or signs the owner out: nobody will ask to quit, and there is little time. */
  onSystemEnds(f: () => void): void;
  /** Not asked during quit(). */
  onClose(f: () => 'close' | 'keep'): void;
}

/** A synchronous call without arguments that the page makes first of all. A host may answer it before. */
export interface Ahead {
  channel: string;
  /**
   * Asked at each load of the page: the answer, but for one member that is the content of a JSON file. A page that can't
   * use the file makes the call. Null: it has to in any case.
   */
  expected(): { answer: object; member: string; file: string } | null;
}

export interface WindowOptions {
  /** Path of the page's HTML file and of the bridge script. */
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
  /** Navigation anywhere else is refused; https links go to openExternal. */
  isPage(url: string): boolean;
  /** Asked when the page refuses to unload; button 0 keeps it. */
  leave: Box;
  onKept(): void;
}

export interface HiddenOptions {
  /** In the private scheme. In-memory partition, no network, no permission. */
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
  /** Inches. */
  margins?: { top: number; bottom: number; left: number; right: number };
}

export const NO_PROGRAM = 'No program to open that file was found. Show it in its folder instead.';

export interface DesktopHost {
  readonly runtime: string;
  readonly version: string;
  readonly packaged: boolean;
  /** How numbers are written here, such as "de-DE": by the system's region, whatever language its windows have. */
  locale(): string;
  path(name: 'documents' | 'desktop' | 'downloads' | 'temp' | 'home' | 'userData'): string;
  setPath(name: 'temp' | 'userData', dir: string): void;
  /** False: another copy runs on this data folder and was told. */
  lock(onSecond: () => void): boolean;
  /** Before ready(). Gives the origin that pages of the scheme must use. */
  privateScheme(name: string): string;
  ready(): Promise<void>;

  quit(): void;
  relaunch(): void;
  exit(code: number): void;
  onBeforeQuit(f: () => void): void;
  /** Not quit() but the system asks to end, as a Mac's Dock does. False: Pelmora stays, and asks its owner first. */
  onSystemQuit(f: () => boolean): void;
  /** After hold(), call quit() again. */
  onWillQuit(f: (hold: () => void) => void): void;
  /** The Mac's Dock icon was clicked, or on Windows a notification. */
  onActivate(f: () => void): void;
  onChildGone(f: (type: string, ending: Ending) => void): void;

  handle(channel: string, f: (from: Caller, ...args: Wire[]) => Wire): void;
  handleSync(channel: string, f: (from: Caller, ...args: Wire[]) => Wire): void;
  on(channel: string, f: (from: Caller, ...args: Wire[]) => void): void;

  openWindow(options: WindowOptions): HostWindow;
  openHidden(options: HiddenOptions): HostPage;
  /** Primary screen first. */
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
  /** An urgent one stays until it is dealt with, where the system can do that. */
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
  /** Scripts in the file don't run. */
  printPdf(htmlFile: string, options: PdfOptions): Promise<Uint8Array>;

  /** `chosen`: the owner just said so. Otherwise what they switched off in the system stays off. */
  loginItem(open: boolean, args: string[], chosen: boolean): void;
  openedAtLogin(): boolean;
  appId(id: string): void;
  macMenu(template: object[]): void;
  /** Null: not offered here. */
  moveToApplications(): boolean | null;
  /** The system installs the checked archive at the next quit; the answer quits, installs and starts again. */
  takeMacUpdate(archive: string): Promise<() => void>;
}
