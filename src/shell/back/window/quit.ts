import type { DesktopHost } from '../../../desktop/back/api.js';

/** What would be lost by quitting now. */
interface Open {
  /** Whether changes exist only in the open window, as after a failed save to a full disk. */
  unsaved: () => boolean;
  /** The number of tasks that agents and features are working on. */
  tasks: () => number;
  /** The number of prints that Print watch is watching. */
  prints: () => number;
}

/**
 * Returns the question to ask before Pelmora ends, or null if nothing would be lost. `forGood` is false for a restart,
 * because Print watch continues after it.
 */
export function quitQuestion({ unsaved, tasks, prints }: Open, forGood: boolean) {
  if (unsaved())
    return {
      title: 'Changes not saved',
      message: "Pelmora couldn't save your latest changes to disk.",
      detail:
        'Free up some space and keep Pelmora open: it saves them by itself. Or close it and lose those changes.',
      buttons: ['Keep Pelmora open', 'Close without saving'],
    };
  const n = tasks();
  const watched = forGood ? prints() : 0;
  if (n === 0 && watched > 0)
    return {
      title: 'Print watch is at work',
      message: watched === 1 ? 'It is watching a print.' : `It is watching ${watched} prints.`,
      detail: 'While Pelmora is closed, nobody notices or stops a print that fails.',
      buttons: ['Keep Pelmora open', 'Close anyway'],
    };
  if (n === 0) return null;
  return {
    title: 'Pelmora is still working',
    message: n === 1 ? "One task isn't done yet." : `${n} tasks aren't done yet.`,
    detail: `Closing Pelmora ends the work, and your AI service may bill it all the same.${watched > 0 ? ' Nobody watches your print then, either.' : ''}`,
    buttons: ['Keep Pelmora open', 'Close anyway'],
  };
}

/**
 * Returns a function that asks the owner whether Pelmora may end, if something would be lost. It is used for Quit and
 * for "Restart to update". Closing the question keeps Pelmora open.
 */
export function mayEnd(host: Pick<DesktopHost, 'ask'>, open: Open, show: () => void) {
  let asking = false;
  return async (forGood = false): Promise<boolean> => {
    const question = quitQuestion(open, forGood);
    if (!question) return true;
    // Even if the question is already open, because it may be hidden behind other windows.
    show();
    if (asking) return false;
    asking = true;
    const answer = await host
      .ask({ type: 'warning', ...question, defaultId: 0, cancelId: 0 })
      .finally(() => (asking = false));
    return answer !== 0;
  };
}
