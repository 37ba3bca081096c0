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
/** A busy day must not push yesterday's backups out. */
const BACKUP_EVERY = 10 * 60_000;
const WAITS = [120, 240];

/** How the book was found. */
interface Found {
  book: ShopBook;
  /** Why nothing may be saved; empty when it may. */
  readOnlyMsg: string;
  /** The backup that was opened in place of a damaged book; "none" when there was none to open. */
  recovered: string | null;
  /** The file is there, but can't be opened now. */
  ioError: string | null;
}

/** The one file of My shop. */
export class MoneyStore {
  private readonly dir: string;
  private readonly path: string;
  private found: Found | null = null;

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
  /** Another program holds the book: what is shown is its backup. */
  get isHeld(): boolean {
    return this.opened().ioError !== null;
  }
  get recovered(): string | null {
    return this.opened().recovered;
  }

  open(): ShopBook {
    return this.opened().book;
  }

  /** Tries a file again that couldn't be opened. */
  retry(): ShopBook {
    if (this.found?.ioError) this.found = null;
    return this.open();
  }

  /** What failed to be saved hasn't happened: the book stays as it was, here and on the disk. */
  save(book: ShopBook): void {
    this.check();
    this.write(book);
    this.opened().book = book;
  }

  reread(): void {
    this.found = null;
  }

  /** Throws the owner's sentence when a backup's book can't take this one's place. */
  checkNext(raw: object): void {
    this.check();
    if (this.bookIn(raw).newer) throw new PlainError(NEWER_MSG);
  }

  /** Does most of the work of a save ahead. */
  prepare(book: ShopBook, pace: Pace): Promise<void> {
    return prepareBytes(book, this.data.paths, pace);
  }

  /** Throws the owner's sentence while nothing may be changed. */
  check(): void {
    if (this.readOnlyMsg) throw new PlainError(this.readOnlyMsg);
  }

  private bookIn(raw: unknown) {
    return readBook(this.data.paths.fromFile(raw));
  }

  private opened(): Found {
    if (this.found) return this.found;
    const { raw, recovered = null, ioError = null } = this.read();
    const { book, from, newer } = this.bookIn(raw);
    const readOnlyMsg = ioError ? IO_MSG : newer ? NEWER_MSG : '';
    this.found = { book, readOnlyMsg, recovered, ioError };
    if (ioError) return this.found;
    const synced = (recovered || !raw) && reopened(this.dir, 'shop', 'older', raw ? book : undefined);

    if (!book.settings.started)
      this.found.book = { ...book, settings: { ...book.settings, started: dayKey(this.now()) } };
    if (from !== null && from < BOOK_VERSION) this.putInPlace(`.before-v${BOOK_VERSION}`);
    // Sync brings back what the backup lacks, but not without a book to bring it to.
    else if (synced && raw) this.putInPlace();
    return this.found;
  }

  private putInPlace(keepAs?: string): void {
    try {
      if (keepAs && existsSync(this.path)) copyFileSync(this.path, `${this.path}${keepAs}`);
      this.write(this.found!.book);
    } catch (error) {
      // The next save writes it.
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
    // Also when the book is gone: Pelmora may have been ended between setting it aside and the next save.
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

  /** Why a damaged book couldn't be kept under another name: then it must not be replaced either. */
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

  /** A failure here only means fewer backups. */
  private rotate(): void {
    const newest = `${this.path}.bak1`;
    const part = this.part();
    try {
      const last = statSync(newest, { throwIfNoEntry: false })?.mtimeMs ?? 0;
      if (!existsSync(this.path) || Math.abs(this.now() - last) < BACKUP_EVERY) return;
      // The copy comes first: on a full disk, moving the others along would lose one backup with every try.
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

/** Without this, a power cut may undo the renaming. Windows opens no folders, and doesn't need it. */
function flushFolder(dir: string): void {
  try {
    const folder = openSync(dir, 'r');
    try {
      fsyncSync(folder);
    } finally {
      closeSync(folder);
    }
  } catch {
    // The book itself is saved.
  }
}
