import { randomBytes } from 'node:crypto';
import {
  closeSync,
  copyFileSync,
  existsSync,
  fsyncSync,
  openSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
} from 'node:fs';
import { join } from 'node:path';
import type { Log } from '../../base/back/context.js';
import type { DataFolder } from '../../base/back/data_folder.js';
import { openText, pause, replaceFile, type Pause } from '../../base/back/whole_file.js';
import { dayKey } from '../../base/core/dates.js';
import { PlainError } from '../../base/core/plain_error.js';
import { isRecord } from '../../base/core/result.js';
import { reopened } from '../../sync/back/api.js';
import type { ShopBook } from '../core/book.js';
import { bookBytes, prepareBytes } from './book_bytes.js';
import type { Pace } from './pace.js';
import { readBook } from './whole_book.js';
import { SHOP_BOOK } from '../core/data.js';
import { BOOK_VERSION } from '../core/book_version.js';

export const NEWER_MSG = 'This shop book was saved by a newer Pelmora. Update Pelmora to change it.';
export const IO_MSG =
  "Pelmora couldn't open your shop book just now (another program, like a backup tool or antivirus, may be using it). Nothing was changed or lost. It's shown read-only: close My shop and open it again in a minute.";

const BACKUPS = ['bak1', 'bak2', 'bak3', 'bak4', 'bak5'];
/**
 * Shortest time between two backups, in milliseconds. Without it, a busy day's backups would replace those of the day
 * before.
 */
const BACKUP_EVERY = 10 * 60_000;
const WAITS = [120, 240];

/** The opened book, and what went wrong. */
interface Opened {
  book: ShopBook;
  /** Why the book can't be saved, or an empty string if it can. */
  readOnlyMsg: string;
  /** The name of the backup that was opened because the book was damaged. "none" if there was none to open. */
  recovered: string | null;
  /** The error's code if the file exists but can't be opened now. */
  ioError: string | null;
}

/** Opens and saves the shop's book, and keeps its backups. */
export class MoneyStore {
  private readonly dir: string;
  private readonly path: string;
  private current: Opened | null = null;

  constructor(
    private readonly data: Pick<DataFolder, 'DATA' | 'paths'>,
    private readonly log: Log = () => {},
    private readonly now: () => number = Date.now,
    private readonly wait: Pause = pause,
  ) {
    this.dir = data.DATA();
    this.path = join(this.dir, SHOP_BOOK.name);
  }

  get readOnlyMsg(): string {
    return this.opened().readOnlyMsg;
  }
  /** Whether another program blocks the book's file. Then its backup is shown. */
  get isHeld(): boolean {
    return this.opened().ioError !== null;
  }
  get recovered(): string | null {
    return this.opened().recovered;
  }

  open(): ShopBook {
    return this.opened().book;
  }

  /** Tries again to open the file if that failed before. */
  retry(): ShopBook {
    if (this.current?.ioError) this.current = null;
    return this.open();
  }

  /** If saving fails, this throws, and the book in memory stays as it was. */
  save(book: ShopBook): void {
    this.check();
    this.write(book);
    this.opened().book = book;
  }

  reread(): void {
    this.current = null;
  }

  /** Throws if a backup's book can't replace this one. The error's message can be shown to the seller. */
  checkNext(raw: object): void {
    this.check();
    if (this.bookIn(raw).newer) throw new PlainError(NEWER_MSG);
  }

  /** Turns the orders into JSON in advance, so that the next save is fast. */
  prepare(book: ShopBook, pace: Pace): Promise<void> {
    return prepareBytes(book, this.data.paths, pace);
  }

  /** Throws while the book can't be changed. The error's message can be shown to the seller. */
  check(): void {
    if (this.readOnlyMsg) throw new PlainError(this.readOnlyMsg);
  }

  private bookIn(raw: unknown) {
    return readBook(this.data.paths.fromFile(raw));
  }

  private opened(): Opened {
    if (this.current) return this.current;
    const { raw, recovered = null, ioError = null } = this.read();
    const { book, from, newer } = this.bookIn(raw);
    const readOnlyMsg = ioError ? IO_MSG : newer ? NEWER_MSG : '';
    this.current = { book, readOnlyMsg, recovered, ioError };
    if (ioError) return this.current;
    const synced = (recovered || !raw) && reopened(this.dir, 'shop', 'older', raw ? book : undefined);

    if (!book.settings.started)
      this.current.book = { ...book, settings: { ...book.settings, started: dayKey(this.now()) } };
    if (from !== null && from < BOOK_VERSION) this.putInPlace(`.before-v${BOOK_VERSION}`);
    // Writes the backup's book to the missing file. Sync needs a book there to add what the backup lacks.
    else if (synced && raw) this.putInPlace();
    return this.current;
  }

  private putInPlace(keepAs?: string): void {
    try {
      if (keepAs && existsSync(this.path)) copyFileSync(this.path, `${this.path}${keepAs}`);
      this.write(this.current!.book);
    } catch (error) {
      // The next save writes the book.
      this.log('money open', error);
    }
  }

  private read(): { raw: unknown; recovered?: string; ioError?: string } {
    const opened = openText(this.path, WAITS, this.wait);
    if (opened.state === 'blocked') {
      const code = codeOf(opened.error);
      this.log("money.json couldn't be read (kept, read-only)", code);
      return { raw: this.newestBackup()?.raw, ioError: code };
    }
    if (opened.state === 'read') {
      const raw = parse(opened.text);
      if (raw) return { raw };
      this.log('money.json unreadable', `${opened.text.length} characters`);
      const error = this.setAside();
      if (error) return { raw: this.newestBackup()?.raw, ioError: error };
    }
    // The book may also be missing because Pelmora was ended right after it had moved a damaged book away.
    const backup = this.newestBackup();
    if (backup) return { raw: backup.raw, recovered: backup.name };
    return opened.state === 'read' ? { raw: null, recovered: 'none' } : { raw: null };
  }

  private newestBackup(): { name: string; raw: unknown } | null {
    for (const name of BACKUPS) {
      const opened = openText(`${this.path}.${name}`, []);
      const raw = opened.state === 'read' && parse(opened.text);
      if (raw) return { name, raw };
    }
    return null;
  }

  /**
   * Keeps a damaged book under another name. Returns the error's code if that fails: then the file must not be
   * replaced.
   */
  private setAside(): string | null {
    const aside = `${this.path}.damaged-${this.now()}`;
    try {
      renameSync(this.path, aside);
    } catch {
      try {
        copyFileSync(this.path, aside);
      } catch (error) {
        return codeOf(error);
      }
    }
    return null;
  }

  private write(book: ShopBook): void {
    this.rotate();
    replaceFile(this.path, bookBytes(book, this.data.paths, new Date(this.now())), this.part());
    flushFolder(this.dir);
  }

  private part(): string {
    return `${this.path}.${process.pid}.${randomBytes(3).toString('hex')}.tmp`;
  }

  /** Makes a backup of the last saved book. If that fails, saving goes on. */
  private rotate(): void {
    const newest = `${this.path}.bak1`;
    const part = this.part();
    try {
      const last = statSync(newest, { throwIfNoEntry: false })?.mtimeMs ?? 0;
      if (!existsSync(this.path) || Math.abs(this.now() - last) < BACKUP_EVERY) return;
      // The copy is made before the older backups are renamed. Otherwise every try on a full disk would lose one of
      // them.
      copyFileSync(this.path, part);
      const time = new Date(this.now());
      utimesSync(part, time, time);
      for (let i = BACKUPS.length - 1; i > 0; i--)
        if (existsSync(`${this.path}.${BACKUPS[i - 1]}`))
          renameSync(`${this.path}.${BACKUPS[i - 1]}`, `${this.path}.${BACKUPS[i]}`);
      renameSync(part, newest);
    } catch (error) {
      rmSync(part, { force: true });
      this.log('money backup', error);
    }
  }
}

function codeOf(error: unknown): string {
  return isRecord(error) && typeof error.code === 'string' ? error.code : 'read error';
}

function parse(text: string): unknown {
  try {
    const raw: unknown = JSON.parse(text);
    return isRecord(raw) ? raw : null;
  } catch {
    return null;
  }
}

/** Makes sure that a renamed file survives a power cut. Windows can't do this with a folder, and doesn't need it. */
function flushFolder(dir: string): void {
  try {
    const folder = openSync(dir, 'r');
    try {
      fsyncSync(folder);
    } finally {
      closeSync(folder);
    }
  } catch {
    // This can be ignored: the book itself is saved.
  }
}
