import { join } from 'node:path';
import type { ToWin } from '../../../base/back/context.js';
import type { DataFolder } from '../../../base/back/data_folder.js';
import { PLAT } from '../../../base/back/platform.js';
import type { Ahead, DesktopHost, Ending, HostWindow } from '../../../desktop/back/api.js';
import { STATE } from '../../core/channels.js';
import { BUILT, ICON, PAGE_FILE } from '../folders.js';
import { leastSize, windowBounds } from './window_bounds.js';
import { WINDOW } from '../../core/data.js';

export interface MainWindow {
  open: () => void;
  /** Brings the window to the front, or shows it as soon as it exists. */
  show: () => void;
  /** Whether the owner is looking at the window. */
  inFront: () => boolean;
  /** Whether the window exists, visible or hidden. */
  isOpen: () => boolean;
  toWin: ToWin;
}

interface Deps {
  host: DesktopHost;
  data: DataFolder;
  isAppPage: (url: string) => boolean;
  ahead?: Ahead;
  /** Whether closing the window only hides it to the tray. */
  staysInTray: () => boolean;
  startHidden: boolean;
  /** Resolves to true if Windows started Pelmora by itself. The window then stays hidden. */
  quietStart?: Promise<boolean>;
  onHidden: () => void;
  /** Whether something would be lost with the page. */
  mustAsk: () => boolean;
  /** Ends the application, after asking the owner if necessary. */
  quit: () => unknown;
  /** Called when the owner keeps the page open, which cancels a quit. */
  onKept: () => void;
  /** Called when the page starts to load, and when its process has ended. */
  onPageEnds: (crashed: boolean) => void;
  /** Called when the system shuts down. There is no time for a normal quit, so finish the current save. */
  onSystemEnds: () => void;
  onCrash: (ending: Ending) => void;
  /** Calls a function after this many milliseconds. Returns a function that cancels the call. */
  later?: (f: () => void, ms: number) => () => void;
}

export function mainWindow(deps: Deps): MainWindow {
  const { host, data, later = timer } = deps;
  let win: HostWindow | null = null;
  let quitting = false;
  /** When the page last crashed, in milliseconds. */
  let endedAt = 0;
  /**
   * Whether to maximize the window when it is first shown. Maximizing also shows a window, so a quiet start has to wait
   * with it.
   */
  let maximizeFirst = false;
  /** The owner opened Pelmora before the window existed. */
  let wanted = false;
  const alive = () => (win && !win.destroyed ? win : null);

  host.onBeforeQuit(() => {
    quitting = true;
  });

  function rememberBounds(): void {
    const state = alive()?.state();
    if (!state || state.minimized) return;
    const { x, y, width, height } = state.bounds;
    try {
      data.writeJSON(WINDOW, { x, y, width, height, max: state.maximized });
    } catch {
      // The next move of the window tries again.
    }
  }

  function open(): void {
    const areas = host.workAreas();
    const { max, ...bounds } = windowBounds(data.readJSON<unknown>(WINDOW, {}), areas);
    const opened = host.openWindow({
      page: PAGE_FILE,
      bridge: join(BUILT, 'bridge.js'),
      icon: ICON,
      title: 'Pelmora',
      background: '#121a31',
      bounds,
      ...leastSize(areas),
      uiPlatform: shownPlatform(host.packaged),
      ahead: deps.ahead,
      isPage: deps.isAppPage,
      leave: {
        type: 'warning',
        title: 'Unsaved 3D changes',
        message: 'You have unsaved changes in the 3D Workshop.',
        detail: 'Click Keep editing, then Save as new version. Or close and lose those changes.',
        buttons: ['Keep editing', 'Close without saving'],
        defaultId: 0,
        cancelId: 0,
      },
      onKept() {
        quitting = false;
        deps.onKept();
      },
    });
    win = opened;

    let cancel = () => {};
    opened.onMoved(() => {
      cancel();
      cancel = later(rememberBounds, 600);
    });
    opened.onLoading(() => deps.onPageEnds(false));
    opened.onGone((why, ending = { reason: why }) => {
      deps.onPageEnds(why !== 'clean');
      if (why === 'crashed' || why === 'memory') deps.onCrash(ending);
      if (why !== 'clean') bringBack();
    });
    opened.onSystemEnds(() => {
      opened.send(STATE.onLastSave.channel);
      deps.onSystemEnds();
    });
    opened.onClose(() => {
      if (quitting) return 'close';
      if (!deps.staysInTray()) {
        if (!deps.mustAsk()) return 'close';
        deps.quit();
        return 'keep';
      }
      opened.hide();
      deps.onHidden();
      return 'keep';
    });

    maximizeFirst = max;
    opened.onReady(() => {
      if (wanted) return show();
      if (deps.startHidden || host.openedAtLogin()) return;
      if (deps.quietStart) void deps.quietStart.then((quiet) => quiet || show());
      else show();
    });
  }

  /**
   * Reloads a page that ended unexpectedly, because it leaves the window empty. If the page ends again within a minute,
   * the next reload waits longer. Otherwise a page that crashes while loading would be reloaded without a pause.
   */
  function bringBack(): void {
    const again = Date.now() - endedAt < 60_000;
    endedAt = Date.now();
    later(() => quitting || alive()?.reload(), again ? 30_000 : 500);
  }

  function show(): void {
    const there = alive();
    wanted = !there;
    if (!there) return;
    if (maximizeFirst) there.maximize();
    maximizeFirst = false;
    there.show();
  }

  function inFront(): boolean {
    const state = alive()?.state();
    return state !== undefined && state.visible && state.focused && !state.minimized;
  }

  return {
    open,
    show,
    inFront,
    isOpen: () => alive() !== null,
    toWin: ({ channel }, ...[data]) => alive()?.send(channel, data),
  };
}

/**
 * Returns the system whose wording the page shows, if it isn't this one. Only a developer's copy can do this, to try
 * out the texts.
 */
export function shownPlatform(packaged: boolean, asked = process.env.PLM_TEST_PLATFORM): string | undefined {
  if (packaged || asked === PLAT || !asked) return undefined;
  return ['darwin', 'win32', 'linux'].includes(asked) ? asked : undefined;
}

function timer(f: () => void, ms: number): () => void {
  const id = setTimeout(f, ms);
  return () => clearTimeout(id);
}
