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
  /** Returns null if there is no office yet. */
  load(): LoadedState | null;
  /**
   * What load() will return to the page that is starting to load, unless the file turns out to be damaged. Null if this
   * can't be known in advance.
   */
  expected: Ahead['expected'];
  /** Rejects if the office wasn't saved. */
  save(text: unknown): Promise<void>;
  /** Throws if the office wasn't saved. */
  saveNow(text: unknown): void;
  /** Call this after another office has replaced the file. Saves that were requested before are then dropped. */
  replaced(): void;
  /** Whether the last save failed, so that the newest office exists only in the page. */
  unsaved: () => boolean;
  /** Finishes a save in progress at once, before the process ends or the page loads again. */
  finish(): void;
}

const LONGEST = 300 * 1024 * 1024;
const BACKUP_EVERY = 10 * 60_000;
/**
 * Milliseconds between attempts to read the office. An antivirus may hold the file for seconds, and the backup lacks
 * the newest work.
 */
const LOAD_WAITS = [250, 250, 250, 500, 1000, 1500];

interface Deps {
  /**
   * Where the paths in an office lead on this computer. The page converts them itself, so that the back end needn't
   * process a large office once more.
   */
  here?: () => Here;
  /** Does the slow part of a save. Pass one that uses a separate thread, so that the back end stays responsive. */
  write?: (job: StateWrite) => Promise<boolean>;
  /** Called whenever a new office is on the disk. */
  saved?: () => void;
  /**
   * Called when the office file is missing or can't be used, with the backup that is opened instead, or undefined if
   * there is none.
   */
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
  /** The office file couldn't be used, so the backup must not be replaced until a good office has been saved. */
  let keepBackup = false;
  /** The last load could neither use the office file nor copy it. It has to be copied before it is replaced. */
  let copyOwed = false;

  // Saves are numbered, so that a slow one never replaces a later one.
  let requested = 0;
  let written = 0;
  let lastFailed = 0;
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
    officeReplaced(turn);
  }

  function officeReplaced(turn: number): void {
    written = turn;
    keepBackup = false;
    try {
      saved();
    } catch (error) {
      log('state saved', error);
    }
  }

  /**
   * Notes a save that failed because of the disk, whose errors have a code. Any other error means that the text was no
   * office, so no work is lost.
   */
  function failed(turn: number, error: unknown): void {
    if (isRecord(error) && error.code) lastFailed = Math.max(lastFailed, turn);
  }

  async function saveInTurn(text: readonly string[], turn: number): Promise<void> {
    if (turn < written) return;
    const job = prepare(text, partName(path()));
    const refreshed = await write(job);
    if (turn < written) rmSync(job.part, { force: true });
    else putInPlace(job, turn, refreshed);
  }

  function saveNow(text: unknown): void {
    const turn = ++requested;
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
      // If the file was damaged at the last load, load() may return the backup instead.
      const usual = !keepBackup && !copyOwed && existsSync(path());
      return usual ? { answer: { from: 'file', here: here?.() }, member: 'data', file: path() } : null;
    },

    async save(given) {
      const turn = ++requested;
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
      officeReplaced(++requested);
    },
    unsaved: () => lastFailed > written,
    finish,
  };
}

/** Checks the text of an office. The page may send a large one in pieces. */
function checked(given: unknown): string[] {
  const text: unknown[] = Array.isArray(given) ? given : [given];
  if (!text.every((piece) => typeof piece === 'string')) throw new Error('bad state');
  if (text.reduce((length, piece) => length + piece.length, 0) > LONGEST) throw new Error('bad state');
  return text;
}
