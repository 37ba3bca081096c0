import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { DesktopHost, HiddenOptions, HostPage, WindowOptions } from '../host.js';
import { PAGE_ORIGIN } from '../../core/messages.js';
import { hasDisplay, launch, type Browser } from './browser.js';
import { Channels } from './calls.js';
import { emptyDesk, personDesk, testDesk, type Desk } from './desk.js';
import { dataHome, personFolders } from './folders.js';
import { Hidden } from './hidden.js';
import { lockFolder } from './lock.js';
import { printPdf } from './pdf.js';
import { RESTART_CODE } from './restart.js';
import { fileSealing } from '../file_seal.js';
import { Site } from './site.js';
import { moveToTrash } from './trash.js';
import { Window } from './window.js';

const BACKGROUND = '#121a31';
const SCREEN = { x: 0, y: 0, width: 1640, height: 1030 };

export function chromiumHost(): DesktopHost {
  const folders = personFolders();
  const channels = new Channels();
  const underTest = process.env.PELMORA_TEST === '1' && process.send !== undefined;
  const headless = process.env.PELMORA_HEADLESS === '1' || !hasDisplay();
  const beforeQuit: (() => void)[] = [];
  const willQuit: ((hold: () => void) => void)[] = [];
  const childGone: ((type: string, reason: string) => void)[] = [];
  let camera: (pageUrl: string, video: boolean, audio: boolean) => boolean = () => false;
  let browser: Browser | undefined;
  let site: Site | undefined;
  let firstTarget: Promise<string> | undefined;
  let window: Window | undefined;
  let quitting = false;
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

  function start(): Browser {
    mkdirSync(folders.userData, { recursive: true });
    const first = `data:text/html,<title>Pelmora</title><body style="background:${encodeURIComponent(BACKGROUND)}">`;
    const started = launch(join(folders.userData, 'browser'), first, {
      headless,
      extra: underTest ? ['--remote-debugging-port=0', '--use-fake-device-for-media-stream'] : [],
      onEnd: () => {
        if (quitting) return;
        for (const f of childGone) f('browser', 'ended');
        quitting = true;
        finish();
      },
    });
    const { cdp } = started;
    site = new Site(cdp);
    firstTarget = Promise.all([
      cdp.call<{ targetInfos: { type: string; targetId: string }[] }>('Target.getTargets'),
      cdp.call('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
      cdp.call('Target.setDiscoverTargets', { discover: true }),
      allow([]),
    ]).then(([{ targetInfos }]) => {
      const page = targetInfos.find((t) => t.type === 'page');
      if (!page) throw new Error('Chromium opened no window.');
      return page.targetId;
    });
    firstTarget.catch(() => {});
    return started;

    /** Everything that isn't granted here is refused without a question. */
    function allow(more: string[]): Promise<object> {
      return cdp.call('Browser.grantPermissions', {
        origin: PAGE_ORIGIN,
        permissions: ['clipboardSanitizedWrite', ...more],
      });
    }
  }

  function shared(): { cdp: Browser['cdp']; site: Site; channels: Channels } {
    if (!browser || !site) throw new Error('The desktop is not ready yet.');
    return { cdp: browser.cdp, site, channels };
  }

  function quit(): void {
    if (quitting && !window) return finish();
    if (quitting) return;
    quitting = true;
    for (const f of beforeQuit) f();
    if (window && !window.destroyed) window.close();
    else finish();
  }

  /** The window is gone: the last chance to hold the quit, until quit() is called again. */
  function finish(): void {
    if (ending) return;
    let held = false;
    for (const f of willQuit) f(() => (held = true));
    ending = !held;
    if (ending) void Promise.resolve(browser?.end()).then(() => process.exit(exitCode));
  }

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, quit);

  return {
    runtime: 'Chromium',
    version: (JSON.parse(readFileSync(packageFile(), 'utf8')) as { version: string }).version,
    packaged: false,
    path: (name) => folders[name],
    setPath(name, dir) {
      folders[name] = dir;
    },
    lock: (onSecond) => lockFolder(folders.userData, onSecond),
    privateScheme: (name) => `https://${name}.test`,
    ready() {
      browser = start();
      return Promise.resolve();
    },

    quit,
    relaunch() {
      exitCode = RESTART_CODE;
    },
    exit: (code) => process.exit(code),
    onBeforeQuit: (f) => void beforeQuit.push(f),
    onWillQuit: (f) => void willQuit.push(f),
    onActivate() {},
    onChildGone: (f) => void childGone.push(f),

    handle: (channel, f) => channels.handle(channel, f),
    handleSync: (channel, f) => channels.handle(channel, f),
    on: (channel, f) => channels.listen(channel, f),

    openWindow(options: WindowOptions) {
      const { cdp } = shared();
      window = new Window(shared(), options, {
        desk,
        target: firstTarget!,
        async camera(pageUrl, video, audio) {
          const permissions = ['clipboardSanitizedWrite'];
          if (camera(pageUrl, video, audio)) permissions.push('videoCapture');
          await cdp.call('Browser.grantPermissions', { origin: PAGE_ORIGIN, permissions });
        },
        outside(url) {
          if (url.startsWith('https://') && !url.startsWith(PAGE_ORIGIN)) desk.open(url).catch(() => {});
        },
        quitting: () => quitting,
        kept() {
          quitting = false;
          exitCode = 0;
        },
        closed() {
          window = undefined;
          if (quitting) finish();
          else quit();
        },
      });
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
    openPath: desk.open,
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

/** The project's own package.json: the build's folder has one without a version. */
function packageFile(): string {
  for (let dir = import.meta.dirname; dir !== dirname(dir); dir = dirname(dir)) {
    const file = join(dir, 'package.json');
    try {
      if ('version' in (JSON.parse(readFileSync(file, 'utf8')) as object)) return file;
    } catch {
      // not in this folder
    }
  }
  throw new Error('package.json is missing.');
}
