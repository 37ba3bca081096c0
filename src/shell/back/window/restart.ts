import type { DesktopHost } from '../../../desktop/back/api.js';

export interface Restart {
  /**
   * Quits and then runs `next`, which by default starts Pelmora again. The owner may still keep the page open, and a
   * relaunch can't be canceled, so `next` runs only once the window is gone. If the owner does keep the page open,
   * `kept` runs instead.
   */
  quit: (next?: () => void, kept?: () => void) => void;
  /** Call this when the owner keeps the page open. A later quit then doesn't start Pelmora again. */
  stay: () => void;
  /**
   * Call this when the owner starts Pelmora. Returns false unless this process is still quitting, which may take a
   * while. In that case, it starts Pelmora again afterwards.
   */
  again: () => boolean;
}

/** `installs` returns whether an update is installed at this quit. The installer then starts Pelmora. */
export function openRestart(
  host: Pick<DesktopHost, 'quit' | 'relaunch' | 'onBeforeQuit' | 'onWillQuit'>,
  installs = () => false,
): Restart {
  const start = () => {
    if (!installs()) host.relaunch();
  };
  let planned: { next: () => void; kept?: () => void } | null = null;
  let quitting = false;
  let windowGone = false;
  /** Whatever runs after this quit will start Pelmora again. */
  let willStart = false;
  const takePlanned = () => {
    const taken = planned;
    planned = null;
    return taken;
  };
  const runPlanned = () => {
    windowGone = true;
    willStart ||= planned !== null;
    takePlanned()?.next();
  };
  host.onBeforeQuit(() => (quitting = true));
  host.onWillQuit(runPlanned);
  return {
    quit(next = start, kept) {
      planned = { next, kept };
      host.quit();
    },
    stay() {
      quitting = false;
      takePlanned()?.kept?.();
    },
    again() {
      if (!quitting) return false;
      if (!willStart) planned ??= { next: start };
      if (windowGone) runPlanned();
      return true;
    },
  };
}
