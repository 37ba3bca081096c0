import type { DesktopHost } from '../../../desktop/back/api.js';

export interface Restart {
  /**
   * Quits for something that follows, as a rule the next start. The owner may still keep the page open, and relaunch()
   * can't be taken back: so `next` runs once the window is gone. `kept`: the owner did keep it.
   */
  quit: (next?: () => void, kept?: () => void) => void;
  /** The owner keeps the page open. A later quit is only a quit. */
  stay: () => void;
  /** The owner starts Pelmora. False unless this one is still quitting, which may take a while: then it starts again. */
  again: () => boolean;
}

/** `installs`: an update that is installed at this quit will start Pelmora. */
export function openRestart(
  host: Pick<DesktopHost, 'quit' | 'relaunch' | 'onBeforeQuit' | 'onWillQuit'>,
  installs = () => false,
): Restart {
  const start = () => {
    if (!installs()) host.relaunch();
  };
  let wish: { next: () => void; kept?: () => void } | null = null;
  let quitting = false;
  let windowGone = false;
  /** What follows this end starts Pelmora again by itself. */
  let followed = false;
  const settle = () => {
    const was = wish;
    wish = null;
    return was;
  };
  const follow = () => {
    windowGone = true;
    followed ||= wish !== null;
    settle()?.next();
  };
  host.onBeforeQuit(() => (quitting = true));
  host.onWillQuit(follow);
  return {
    quit(next = start, kept) {
      wish = { next, kept };
      host.quit();
    },
    stay() {
      quitting = false;
      settle()?.kept?.();
    },
    again() {
      if (!quitting) return false;
      if (!followed) wish ??= { next: start };
      if (windowGone) follow();
      return true;
    },
  };
}
