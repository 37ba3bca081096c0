interface SavingSeams {
  /**
   * Prepares text() in short steps so that it doesn't block the page. Returns undefined if there is nothing to
   * wait for.
   */
  ready(): Promise<void> | undefined;
  /** The whole office as it is now, in pieces. */
  text(): string[];
  write(text: string[]): Promise<{ ok: boolean }>;
  /** Writes synchronously, for the moment when the window closes. */
  writeNow(text: string): boolean;
  /** Called with true when a write fails after a good one, and with false when writing works again. */
  unsaved(failed: boolean): void;
  wait(ms: number, then: () => void): number;
  cancel(timer: number): void;
  sleep(ms: number): Promise<void>;
}

const GATHER_MS = 250;
/** A failed write is retried after this time, because no further change may come to trigger it. */
const RETRY_MS = 15_000;

/** Saves the office: gathers changes into few writes, one at a time, and pauses while sync replaces the office. */
export function createSaving(seams: SavingSeams) {
  let timer: number | undefined;
  let writing = false;
  /** A write has begun, but text() hasn't been sent to the back end yet. */
  let unsent = false;
  let writeAgain = false;
  /** The last write failed, so the latest changes aren't on disk yet. */
  let isUnsaved = false;
  let warned = false;
  let hold: 'no' | 'preparing' | 'held' = 'no';
  let changedWhileHeld = false;
  let replacing = false;
  /** Callbacks of saveThen(). Each runs once everything that had changed before the call is on disk. */
  const afterSave: (() => void)[] = [];
  const runCallbacks = (most = afterSave.length) => {
    for (const next of afterSave.splice(0, most)) next();
  };

  function cancelTimer(): void {
    if (timer !== undefined) seams.cancel(timer);
    timer = undefined;
  }

  async function write(): Promise<boolean> {
    writing = true;
    writeAgain = false;
    const waiting = afterSave.length;
    let ok = false;
    try {
      const ready = seams.ready();
      unsent = ready !== undefined;
      if (ready) await ready;
      unsent = false;
      // replace() may have been called meanwhile. Writing now would overwrite the new office.
      ok = replacing || (await seams.write(seams.text())).ok;
    } catch {
      // Counts as a failed write.
    }
    writing = false;
    if (ok) runCallbacks(waiting);
    isUnsaved = !ok;
    if (ok === warned) seams.unsaved(!ok);
    warned = !ok;
    return ok;
  }

  async function flushSave(): Promise<void> {
    cancelTimer();
    if (hold !== 'no' || replacing) return;
    if (writing) {
      writeAgain = true;
      return;
    }
    do await write();
    while (writeAgain && hold === 'no' && !replacing);
    retry();
  }

  function retry(): void {
    if (isUnsaved && timer === undefined) timer = seams.wait(RETRY_MS, () => void flushSave());
  }

  function save(): void {
    if (hold !== 'no') changedWhileHeld = true;
    cancelTimer();
    timer = seams.wait(GATHER_MS, () => void flushSave());
  }

  return {
    save,
    flushSave,

    /** Saves, and calls `next` once the save is on disk. */
    saveThen(next: () => void): void {
      afterSave.push(next);
      save();
    },

    /** Writes without waiting for more changes. Resolves to whether the office is on disk. */
    async saveAtOnce(): Promise<boolean> {
      cancelTimer();
      const ok = await write();
      if (writeAgain) void flushSave();
      return ok;
    },

    /** Writes unsaved changes while the window closes. Once sync has taken over the file, it must not be touched. */
    closeSave(): void {
      const unsaved = timer !== undefined || unsent || writeAgain || isUnsaved || hold === 'preparing';
      if (replacing || hold === 'held') return;
      // The last write has been sent, but the page will be gone when it ends, so the callbacks run now.
      if (!unsaved) return runCallbacks();
      cancelTimer();
      writeAgain = false;
      isUnsaved = true;
      try {
        isUnsaved = !seams.writeNow(seams.text().join(''));
      } catch {
        // The window closes anyway.
      }
      if (!isUnsaved) runCallbacks();
      // In case the window stays open after all.
      retry();
    },

    /** Stops all writing for good: another office is about to be loaded in place of this one. */
    replace(): void {
      replacing = true;
      cancelTimer();
    },

    /** Writes the office once more, then pauses saving until release(). Returns false if that write failed. */
    async prepare(): Promise<boolean> {
      hold = 'preparing';
      cancelTimer();
      for (let i = 0; writing && i < 100; i++) await seams.sleep(50);
      changedWhileHeld = false;
      const ok = await write();
      hold = ok ? 'held' : 'no';
      if (!ok) save();
      return ok;
    },

    /** Whether anything changed while saving was paused. */
    dirty: () => changedWhileHeld,

    release(): void {
      hold = 'no';
      changedWhileHeld = false;
      save();
    },
  };
}
