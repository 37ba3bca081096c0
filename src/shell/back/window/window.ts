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
  /** Brings it forward from wherever it is, or as soon as there is one. */
  show: () => void;
  /** The owner is looking at it. */
  inFront: () => boolean;
  /** There is one, shown or hidden. */
  isOpen: () => boolean;
  toWin: ToWin;
}

interface Deps {
  host: DesktopHost;
  data: DataFolder;
  isAppPage: (url: string) => boolean;
  ahead?: Ahead;
  /** Closing hides the window to the tray. */
  staysInTray: () => boolean;
  startHidden: boolean;
  /** Answers later whether Windows started the application, so that it stays in the tray. */
  quietStart?: Promise<boolean>;
  onHidden: () => void;
  /** Something would be lost with the page. */
  mustAsk: () => boolean;
  /** Ends the application once the owner has agreed. */
  quit: () => unknown;
  /** The owner keeps the page open: there is no quit any more. */
  onKept: () => void;
  /** The page starts loading, or its process is gone. */
  onPageEnds: (crashed: boolean) => void;
  /** There is no time for a quit: finish what is being saved. */
  onSystemEnds: () => void;
  onCrash: (ending: Ending) => void;
  /** Runs a function some time later and gives what cancels it. */
  later?: (f: () => void, ms: number) => () => void;
}

export function mainWindow(deps: Deps): MainWindow {
  const { host, data, later = timer } = deps;
  let win: HostWindow | null = null;
  let quitting = false;
  /** When the page last ended by itself. */
  let endedAt = 0;
  /** Maximising also shows a window, so a quiet start leaves it to the first time it is shown. */
  let maximizeFirst = false;
  /** The owner opened Pelmora while it was starting in the tray. */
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
      // The next move tries again.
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

  /** A page that ended leaves an empty window. One that ends as it loads mustn't do so without a pause. */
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

/** Only a developer's copy may read like another system, to try out the wording. */
export function shownPlatform(packaged: boolean, asked = process.env.PLM_TEST_PLATFORM): string | undefined {
  if (packaged || asked === PLAT || !asked) return undefined;
  return ['darwin', 'win32', 'linux'].includes(asked) ? asked : undefined;
}

function timer(f: () => void, ms: number): () => void {
  const id = setTimeout(f, ms);
  return () => clearTimeout(id);
}
