interface SavingSeams {
  /** Does the long part of text() before, when there is one. */
  ready(): Promise<void> | undefined;
  /** The whole office as it is now, in pieces. */
  text(): string[];
  write(text: string[]): Promise<{ ok: boolean }>;
  /** Answers before the window may close. */
  writeNow(text: string): boolean;
  /** A write failed, for the first time since the last good one; or one is good again. */
  unsaved(failed: boolean): void;
  wait(ms: number, then: () => void): number;
  cancel(timer: number): void;
  sleep(ms: number): Promise<void>;
}

const GATHER_MS = 250;
/** Space may be free again, and no further change may come. */
const RETRY_MS = 15_000;

/** Gathers changes into few writes of the whole office, one at a time, and stands back while sync swaps it. */
export function createSaving(seams: SavingSeams) {
  let timer: number | undefined;
  let writing = false;
  /** A write has begun, but nothing has been sent yet. */
  let unsent = false;
  /** Asked for while a write was running. */
  let again = false;
  /** The last write failed, so what it held is still owed to the disk. */
  let owed = false;
  let warned = false;
  let hold: 'no' | 'preparing' | 'held' = 'no';
  let changedWhileHeld = false;
  let replacing = false;
  /** What waits until everything of now is on disk. */
  const afterSave: (() => void)[] = [];
  const goOn = (most = afterSave.length) => {
    for (const next of afterSave.splice(0, most)) next();
  };

  function cancelTimer(): void {
    if (timer !== undefined) seams.cancel(timer);
    timer = undefined;
  }

  async function write(): Promise<boolean> {
    writing = true;
    again = false;
    const waiting = afterSave.length;
    let ok = false;
    try {
      const ready = seams.ready();
      unsent = ready !== undefined;
      if (ready) await ready;
      unsent = false;
      // Another office may have come meanwhile.
      ok = replacing || (await seams.write(seams.text())).ok;
    } catch {
      // counts as a failed write
    }
    writing = false;
    if (ok) goOn(waiting);
    owed = !ok;
    if (ok === warned) seams.unsaved(!ok);
    warned = !ok;
    return ok;
  }

  async function flushSave(): Promise<void> {
    cancelTimer();
    if (hold !== 'no' || replacing) return;
    if (writing) {
      again = true;
      return;
    }
    do await write();
    while (again && hold === 'no' && !replacing);
    retry();
  }

  function retry(): void {
    if (owed && timer === undefined) timer = seams.wait(RETRY_MS, () => void flushSave());
  }

  function save(): void {
    if (hold !== 'no') changedWhileHeld = true;
    cancelTimer();
    timer = seams.wait(GATHER_MS, () => void flushSave());
  }

  return {
    save,
    flushSave,

    /** Saves, and goes on once that is done. */
    saveThen(next: () => void): void {
      afterSave.push(next);
      save();
    },

    /** Writes without waiting for more changes and answers whether the office is on disk. */
    async saveAtOnce(): Promise<boolean> {
      cancelTimer();
      const ok = await write();
      if (again) void flushSave();
      return ok;
    },

    /** The last write, when the window closes. Once sync holds the office, the one on disk is not ours to touch. */
    closeSave(): void {
      const unsaved = timer !== undefined || unsent || again || owed || hold === 'preparing';
      if (replacing || hold === 'held') return;
      // The last write is on its way, and nobody will be here when it is done.
      if (!unsaved) return goOn();
      cancelTimer();
      again = false;
      owed = true;
      try {
        owed = !seams.writeNow(seams.text().join(''));
      } catch {
        // the window closes whatever happens
      }
      if (!owed) goOn();
      // Or it stays after all.
      retry();
    },

    /** Another office is about to be loaded: nothing of this one may be written any more. */
    replace(): void {
      replacing = true;
      cancelTimer();
    },

    /** Writes the office once more and then holds every save; false when that write failed. */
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

    /** Whether anything changed during the hold. */
    dirty: () => changedWhileHeld,

    release(): void {
      hold = 'no';
      changedWhileHeld = false;
      save();
    },
  };
}
