import { existsSync, mkdirSync, rmSync } from 'node:fs';
import type { Log } from '../../../base/back/context.js';
import type { DataFolder } from '../../../base/back/data_folder.js';
import { moveOver, openText, partName, pause, setAside, type Pause } from '../../../base/back/whole_file.js';
import { isRecord } from '../../../base/core/result.js';
import type { Ahead } from '../../../desktop/back/api.js';
import type { LoadedState } from '../../core/channels.js';
import { writeState, type StateWrite } from './state_write.js';
import { OFFICE, OFFICE_BACKUP } from '../../../office/core/data.js';
import type { Here } from '../../../sync/core/portable.js';

export interface StateFile {
  /** Null: there is no office yet. */
  load(): LoadedState | null;
  /** What load() will answer the page that begins to load now, unless the file is damaged. Null: not foreseeable. */
  expected: Ahead['expected'];
  /** Rejects when the office was not saved. */
  save(text: unknown): Promise<void>;
  /** Throws when the office was not saved. */
  saveNow(text: unknown): void;
  /** Another office was put in the file's place: no save that was asked for before may follow. */
  replaced(): void;
  /** The last save failed: the newest office is only in the page. */
  unsaved: () => boolean;
  /** Ends a save under way at once, before the process ends or the page loads again. */
  finish(): void;
}

const LONGEST = 300 * 1024 * 1024;
const BACKUP_EVERY = 10 * 60_000;
/** An antivirus may look at it for seconds, and the backup lacks the newest work. */
const LOAD_WAITS = [250, 250, 250, 500, 1000, 1500];

interface Deps {
  /** Where the office's paths lead. The page itself reads and writes them: a large office takes no second turn here. */
  here?: () => Here;
  /** Does the long part of a save; a thread of its own keeps the back end answering meanwhile. */
  write?: (job: StateWrite) => Promise<boolean>;
  /** The office on the disk is a new one. */
  saved?: () => void;
  /** Another office than the last one saved was opened: the backup, or a new one (undefined). */
  reopened?: (backup: unknown) => void;
  wait?: Pause;
  now?: () => number;
}

export function openStateFile(
  data: DataFolder,
  log: Log,
  {
    here,
    write = async (job) => writeState(job),
    saved = () => {},
    reopened = () => {},
    wait = pause,
    now = Date.now,
  }: Deps = {},
): StateFile {
  const path = () => data.file(OFFICE.name);
  const backupPath = () => data.file(OFFICE_BACKUP.name);

  let backupAt = 0;
  /** The backup is the best office there is until a good one has been written. */
  let keepBackup = false;
  /** The last load could neither use the file nor copy it: it must be copied before it is replaced. */
  let copyOwed = false;

  // Saves are numbered, so that a slow one never replaces what was saved after it.
  let asked = 0;
  let written = 0;
  /** The newest save that failed. */
  let lost = 0;
  let waiting: { turn: number; text: readonly string[] } | null = null;
  let queue: Promise<void> = Promise.resolve();

  function read(file: string): { office: object } | 'missing' | 'unusable' {
    const opened = openText(file, LOAD_WAITS, wait);
    if (opened.state === 'missing') return 'missing';
    try {
      if (opened.state === 'blocked') throw opened.error;
      const office: unknown = JSON.parse(opened.text);
      return isRecord(office) ? { office } : 'unusable';
    } catch (error) {
      log('state read', file.slice(data.DATA().length + 1), error instanceof Error ? error.message : error);
      return 'unusable';
    }
  }

  function copyDamaged(): void {
    copyOwed = true;
    try {
      setAside(path(), 'damaged', now());
    } catch (error) {
      if (!isRecord(error) || error.code !== 'ENOENT') throw error;
    }
    copyOwed = false;
  }

  function prepare(text: readonly string[], part: string): StateWrite {
    mkdirSync(data.DATA(), { recursive: true });
    if (copyOwed) copyDamaged();
    const due = !keepBackup && Math.abs(now() - backupAt) > BACKUP_EVERY;
    return { text, part, backup: due ? { from: path(), to: backupPath() } : null };
  }

  function putInPlace(job: StateWrite, turn: number, refreshed: boolean): void {
    if (refreshed) backupAt = now();
    moveOver(job.part, path(), wait);
    isNew(turn);
  }

  function isNew(turn: number): void {
    written = turn;
    keepBackup = false;
    try {
      saved();
    } catch (error) {
      log('state saved', error);
    }
  }

  /** A text that is no office isn't lost work; only the disk's own errors have a code. */
  function failed(turn: number, error: unknown): void {
    if (isRecord(error) && error.code) lost = Math.max(lost, turn);
  }

  async function saveInTurn(text: readonly string[], turn: number): Promise<void> {
    if (turn < written) return;
    const job = prepare(text, partName(path()));
    const refreshed = await write(job);
    if (turn < written) rmSync(job.part, { force: true });
    else putInPlace(job, turn, refreshed);
  }

  function saveNow(text: unknown): void {
    const turn = ++asked;
    try {
      const job = prepare(checked(text), partName(`${path()}.now`));
      putInPlace(job, turn, writeState(job));
    } catch (error) {
      failed(turn, error);
      throw error;
    }
  }

  function finish(): void {
    if (!waiting || waiting.turn < written) return;
    try {
      saveNow(waiting.text);
    } catch (error) {
      log('state finish', error);
    }
  }

  return {
    load() {
      finish();
      const found = read(path());
      if (typeof found === 'object') {
        keepBackup = copyOwed = false;
        return { data: found.office, from: 'file', here: here?.() };
      }
      if (found === 'unusable') {
        keepBackup = true;
        try {
          copyDamaged();
        } catch (error) {
          log('state set aside', error);
        }
      }
      const backup = read(backupPath());
      const office = typeof backup === 'object' ? backup.office : undefined;
      reopened(office);
      if (office) return { data: office, from: 'backup', here: here?.() };
      return found === 'unusable' ? { data: null, from: 'damaged', here: here?.() } : null;
    },

    expected() {
      finish();
      // After a damaged file, load() has more to do than to read.
      const usual = !keepBackup && !copyOwed && existsSync(path());
      return usual ? { answer: { from: 'file', here: here?.() }, member: 'data', file: path() } : null;
    },

    async save(given) {
      const turn = ++asked;
      const text = checked(given);
      const mine = (waiting = { turn, text });
      const job = queue.then(() => saveInTurn(text, turn));
      queue = job.catch(() => {});
      try {
        await job;
      } catch (error) {
        failed(turn, error);
        throw error;
      } finally {
        if (waiting === mine) waiting = null;
      }
    },

    saveNow,
    replaced() {
      backupAt = 0;
      copyOwed = false;
      isNew(++asked);
    },
    unsaved: () => lost > written,
    finish,
  };
}

/** The page may hand over a large office in pieces. */
function checked(given: unknown): string[] {
  const text: unknown[] = Array.isArray(given) ? given : [given];
  if (!text.every((piece) => typeof piece === 'string')) throw new Error('bad state');
  if (text.reduce((length, piece) => length + piece.length, 0) > LONGEST) throw new Error('bad state');
  return text;
}
