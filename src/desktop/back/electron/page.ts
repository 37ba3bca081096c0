import type { BrowserWindow } from 'electron';
import type { Gone, HostPage } from '../host.js';

const WHY: Record<string, Gone> = {
  'clean-exit': 'clean',
  killed: 'killed',
  oom: 'memory',
  'memory-eviction': 'memory',
};

/** What every page can do, whether it is visible or hidden. */
export function pageOf(window: BrowserWindow): HostPage {
  // Read now, because Electron throws when a closed window is used.
  const { webContents } = window;
  return {
    send(channel, data) {
      if (!window.isDestroyed()) webContents.send(channel, data);
    },
    onLoading(f) {
      webContents.on('did-start-navigation', ({ isMainFrame, isSameDocument }) => {
        if (isMainFrame && !isSameDocument) f();
      });
    },
    onGone: (f) =>
      void webContents.on('render-process-gone', (_event, ending) =>
        f(WHY[ending.reason] ?? 'crashed', ending),
      ),
    destroy: () => window.destroy(),
    get destroyed() {
      return window.isDestroyed();
    },
  };
}

/** Returns the path of the preload script, which contains Electron's `BridgePort` and the bridge script. */
export function preload(bridge: string): string {
  return bridge.replace(/\.js$/, '.electron.cjs');
}
