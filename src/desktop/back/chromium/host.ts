import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { PlainError } from '../../../base/core/plain_error.js';
import {
  NO_PROGRAM,
  type DesktopHost,
  type HiddenOptions,
  type HostPage,
  type WindowOptions,
} from '../host.js';
import { PAGE_ORIGIN } from '../../core/messages.js';
import { hasDisplay } from './browser.js';
import { Channels } from './calls.js';
import { emptyDesk, personDesk, testDesk, type Desk } from './desk.js';
import { findChromium } from './find.js';
import { browserFolder, dataHome, personFolders, prepareData } from './folders.js';
import { Hidden } from './hidden.js';
import { lockFolder } from './lock.js';
import { printPdf } from './pdf.js';
import { RESTART_CODE } from './restart.js';
import { fileSealing } from '../file_seal.js';
import { openSession, type Session } from './session.js';
import { moveToTrash } from './trash.js';
import { Window } from './window.js';

const SCREEN = { x: 0, y: 0, width: 1640, height: 1030 };

export function chromiumHost(): DesktopHost {
  const folders = personFolders();
  const channels = new Channels();
  const underTest = process.env.PELMORA_TEST === '1' && process.send !== undefined;
  const headless = process.env.PELMORA_HEADLESS === '1' || !hasDisplay();
  const beforeQuit: (() => void)[] = [];
  const willQuit: ((hold: () => void) => void)[] = [];
  const childGone: Parameters<DesktopHost['onChildGone']>[0][] = [];
  let camera: (pageUrl: string, video: boolean, audio: boolean) => boolean = () => false;
  let session: Session | undefined;
  let window: Window | undefined;
  let opened = false;
  let quitting = false;
  /** The window has closed as expected, so the browser ends soon. */
  let windowGone = false;
  let ending = false;
  let exitCode = 0;

  const desk: Desk = underTest
    ? testDesk()
    : headless
      ? emptyDesk()
      : personDesk(
          (kind, message, proposed) => window?.dialog(kind, message, proposed) ?? Promise.resolve(null),
          openWithDesktop,
        );

  function shared(): Session & { channels: Channels } {
    if (!session) throw new Error('The desktop is not ready yet.');
    return { ...session, channels };
  }

  function quit(): void {
    if (quitting) return;
    quitting = true;
    for (const f of beforeQuit) f();
    if (window && !window.destroyed) window.close();
    else finish();
  }

  /**
   * Ends the process, because the window is gone. If a feature delays that, the process ends only when quit() is called
   * again.
   */
  function finish(): void {
    if (ending) return;
    windowGone = true;
    let held = false;
    for (const f of willQuit) f(() => (held = true));
    // After a delay, the next quit() calls all listeners again, as in Electron.
    ending = quitting = !held;
    if (ending) void Promise.resolve(session?.end()).then(() => process.exit(exitCode));
  }

  function browserGone(): void {
    if (ending || windowGone) return;
    // While Pelmora is quitting, this is no error. At a logout, for example, the system ends both processes, and the
    // browser may be faster.
    if (!quitting) {
      console.error(
        opened
          ? 'Chromium has ended, and Pelmora with it.'
          : `Chromium doesn't start here. Run ${findChromium()} by itself to see why.`,
      );
      for (const f of childGone) f('browser', { reason: 'ended' });
      exitCode = 1;
    }
    window?.ended('killed');
    window = undefined;
    quitting = true;
    finish();
  }

  function startBrowser(): void {
    try {
      session = openSession(browserFolder(folders.userData), { headless, underTest, onEnd: browserGone });
    } catch (e) {
      console.error(e instanceof Error ? e.message : e);
      process.exit(1);
    }
  }

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, quit);
  // If the test was interrupted, nobody else would end this process.
  if (underTest) process.once('disconnect', quit);

  return {
    runtime: 'Chromium',
    version: (JSON.parse(readFileSync(packageFile(), 'utf8')) as { version: string }).version,
    packaged: false,
    locale: () => Intl.DateTimeFormat().resolvedOptions().locale,
    path: (name) => folders[name],
    setPath(name, dir) {
      folders[name] = dir;
    },
    lock(onSecond) {
      prepareData(folders.userData);
      const taken = lockFolder(folders.userData, onSecond);
      // Started at once, because the browser takes as long as everything else together.
      if (taken) startBrowser();
      else console.log('Pelmora is running already: its window comes forward.');
      return taken;
    },
    privateScheme: (name) => `https://${name}.test`,
    ready: () => Promise.resolve(),

    quit,
    relaunch() {
      exitCode = RESTART_CODE;
    },
    exit: (code) => process.exit(code),
    onBeforeQuit: (f) => void beforeQuit.push(f),
    onSystemQuit() {},
    onWillQuit: (f) => void willQuit.push(f),
    onActivate() {},
    onChildGone: (f) => void childGone.push(f),

    handle: (channel, f) => channels.handle(channel, f),
    handleSync: (channel, f) => channels.handle(channel, f),
    on: (channel, f) => channels.listen(channel, f),

    openWindow(options: WindowOptions) {
      const { firstPage, grantCamera } = shared();
      window = new Window(shared(), options, {
        desk,
        onScreen: !headless,
        target: firstPage,
        async camera(pageUrl, video, audio) {
          await grantCamera(false);
          if (camera(pageUrl, video, audio)) await grantCamera(true);
        },
        outside(url) {
          if (url.startsWith('https://') && !url.startsWith(PAGE_ORIGIN)) desk.open(url).catch(() => {});
        },
        quitting: () => quitting,
        kept() {
          quitting = false;
        },
        closed() {
          window = undefined;
          if (quitting) finish();
          else quit();
        },
      });
      window.onReady(() => (opened = true));
      return window;
    },
    openHidden: (options: HiddenOptions): HostPage => new Hidden(shared(), options),
    workAreas: () => [SCREEN],
    allowCamera(rule) {
      camera = rule;
    },

    openFile: desk.openFile,
    saveFile: desk.saveFile,
    ask: desk.ask,
    notify: desk.notify,
    tray: () => null,

    openExternal: desk.open,
    openPath: (path) =>
      desk.open(path).catch((cause: unknown) => {
        throw cause instanceof PlainError ? cause : new PlainError(NO_PROGRAM, { cause });
      }),
    showInFolder: (path) => void desk.open(dirname(path)).catch(() => {}),
    trash: (path) => moveToTrash(path, dataHome()),
    seal: fileSealing(() => join(folders.userData, 'seal.key')),
    printPdf: (htmlFile, options) => printPdf(htmlFile, options, folders.temp),

    loginItem() {},
    openedAtLogin: () => false,
    appId() {},
    macMenu() {},
    moveToApplications: () => null,
    takeMacUpdate: () => Promise.reject(new Error('Only an installed Pelmora is updated.')),
  };
}

function openWithDesktop(target: string): Promise<void> {
  return new Promise((done, failed) => {
    const program = process.platform === 'darwin' ? 'open' : 'xdg-open';
    const child = spawn(program, [target], { stdio: 'ignore', detached: true });
    child.on('error', failed);
    child.on('exit', (code) => (code === 0 ? done() : failed(new Error(`${program} ended with ${code}`))));
    child.unref();
  });
}

/** Finds the project's own package.json. The one in the build's folder has no version. */
function packageFile(): string {
  for (let dir = import.meta.dirname; dir !== dirname(dir); dir = dirname(dir)) {
    const file = join(dir, 'package.json');
    try {
      if ('version' in (JSON.parse(readFileSync(file, 'utf8')) as object)) return file;
    } catch {
      // Not in this folder.
    }
  }
  throw new Error('package.json is missing.');
}
