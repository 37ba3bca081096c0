import type { DesktopHost } from '../../../desktop/back/api.js';

export interface Restart {
  /**
   * Quits for something that follows, as a rule the next start. The owner may still keep the page open, and relaunch()
   * can't be taken back: so `next` runs once the window is gone. `kept`: the owner did keep it.
   */
  quit: (next?: () => void, kept?: () => void) => void;
  /** The owner keeps the page open. A later quit is only a quit. */
  stay: () => void;
}

export function openRestart(host: Pick<DesktopHost, 'quit' | 'relaunch' | 'onWillQuit'>): Restart {
  let wish: { next: () => void; kept?: () => void } | null = null;
  const settle = () => {
    const was = wish;
    wish = null;
    return was;
  };
  host.onWillQuit(() => settle()?.next());
  return {
    quit(next = () => host.relaunch(), kept) {
      wish = { next, kept };
      host.quit();
    },
    stay: () => settle()?.kept?.(),
  };
}
