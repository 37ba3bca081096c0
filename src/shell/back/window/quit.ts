import type { DesktopHost } from '../../../desktop/back/api.js';

/**
 * What the owner's Quit does. On a full disk the latest work may be in the open window alone: then it asks first,
 * and Pelmora stays unless told otherwise.
 */
export function ownersQuit(
  host: Pick<DesktopHost, 'ask' | 'quit'>,
  unsaved: () => boolean,
  show: () => void,
): () => Promise<void> {
  let asking = false;
  return async () => {
    if (asking) return;
    if (unsaved()) {
      asking = true;
      show();
      const answer = await host
        .ask({
          type: 'warning',
          title: 'Changes not saved',
          message: "Pelmora couldn't save your latest changes to disk.",
          detail:
            'Free up some space and keep Pelmora open: it saves them by itself. Or close it and lose those changes.',
          buttons: ['Keep Pelmora open', 'Close without saving'],
          defaultId: 0,
          cancelId: 0,
        })
        .finally(() => (asking = false));
      if (answer === 0) return;
    }
    host.quit();
  };
}
