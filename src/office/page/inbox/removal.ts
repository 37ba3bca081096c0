import type { InboxItem } from '../../core/state.js';

const UNDO_MS = 15_000;

interface RemovalSeams {
  inbox: () => InboxItem[];
  /** Called when an item was removed or put back (`saved` is true), and when it can no longer be put back (false). */
  changed: (saved: boolean) => void;
  wait: (ms: number, then: () => void) => number;
  cancel: (timer: number) => void;
}

/** Removes items from the Inbox. The last one can be put back for 15 seconds. Files are never deleted. */
export function createRemoval({ inbox, changed, wait, cancel }: RemovalSeams) {
  let removed: { item: InboxItem; index: number; timer: number } | null = null;

  function forget(): void {
    if (removed) cancel(removed.timer);
    removed = null;
  }

  return {
    removed: () => removed?.item ?? null,

    removeItem(item: InboxItem): void {
      const index = inbox().indexOf(item);
      if (index < 0) return;
      inbox().splice(index, 1);
      forget();
      const timer = wait(UNDO_MS, () => {
        removed = null;
        changed(false);
      });
      removed = { item, index, timer };
      changed(true);
    },

    undoRemove(): void {
      if (!removed) return;
      const { item, index } = removed;
      forget();
      if (!inbox().some(({ uid }) => uid === item.uid)) inbox().splice(index, 0, item);
      changed(true);
    },
  };
}
