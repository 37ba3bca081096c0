import { createHash, randomBytes } from 'node:crypto';
import { words } from '../../base/back/platform.js';
import { pause, stopError, wasStopped } from '../../base/back/stopped.js';
import { text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { FileReport, NotReached } from '../core/channels.js';
import type { FileMessage } from '../core/messages.js';
import { envelope, type Outbox } from './outbox.js';
import { RelayError } from './relay.js';
import type { Rooms } from './rooms.js';
import { sealChunk, type PhoneRecord } from './sealing.js';

const MB = 1024 * 1024;
const CHUNK = 2 * MB;
export const MAX_FILE = 25 * MB;
/** Bytes that encryption adds to each chunk. */
const SEAL_BYTES = 28;
const ATTEMPTS = 4;
const WAIT_MS = 1500;
const CHUNK_TIMEOUT = 180_000;
const KEPT_ON_RELAY = 7 * 24 * 3_600_000;
const MOST_REMEMBERED = 200;

export const TOO_BIG = 'That file is too big to send to your phone (25 MB at most).';
export const NO_PHONE = 'Pair a phone first: Settings → Phone → Pair a phone.';
export const NOT_PAIRED = "That phone isn't paired anymore.";

export type FileAbout = Omit<FileMessage, 't' | 'f' | 'of' | 'sha' | 'size' | 'bytes' | 'exp'>;

interface Reached {
  room: string;
  name: string;
  f: string;
}

type LivePhone = PhoneRecord & { key: string };

/** Sends files to phones in encrypted chunks. A phone learns of a file once the relay has all of its chunks. */
export class Files {
  private readonly sent = new Map<string, { room: string; name: string }>();

  constructor(
    private readonly rooms: Rooms,
    private readonly outbox: Outbox,
    private readonly onFile: (report: FileReport) => void,
  ) {}

  /** If one phone fails, the others still get the file. Throws only before the first upload, or if it is stopped. */
  async send(
    room: string | null,
    bytes: Uint8Array,
    about: FileAbout,
    { signal, progress }: { signal: AbortSignal; progress: (done: number, total: number) => void },
  ): Promise<{ sent: Reached[]; errors: NotReached[] }> {
    if (bytes.length === 0) throw new PlainError('That file is empty.');
    if (bytes.length > MAX_FILE) throw new PlainError(TOO_BIG);
    const phones = this.rooms.live().filter((phone) => room === null || phone.room === room);
    if (phones.length === 0) throw new PlainError(room === null ? NO_PHONE : NOT_PAIRED);
    const of = Math.ceil(bytes.length / CHUNK);
    const sha = createHash('sha256').update(bytes).digest('base64url');

    const sent: Reached[] = [];
    const errors: NotReached[] = [];
    for (const [i, phone] of phones.entries()) {
      const f = randomBytes(12).toString('base64url');
      try {
        await this.upload(phone, f, bytes, signal, (done) => progress(i * of + done, phones.length * of));
        await this.announce(phone, f, { of, sha, size: bytes.length }, about, signal);
        sent.push({ room: phone.room, name: phone.name, f });
      } catch (error) {
        const isRoomGone = error instanceof RelayError && error.gone;
        if (!isRoomGone) await this.rooms.ask(phone, 'fdel', { file: f }).catch(() => {});
        if (wasStopped(error)) throw error;
        if (isRoomGone) this.rooms.forget(phone.room);
        errors.push({ room: phone.room, name: phone.name, error: reason(error) });
        progress((i + 1) * of, phones.length * of);
      }
    }
    return { sent, errors };
  }

  private async upload(
    phone: LivePhone,
    file: string,
    bytes: Uint8Array,
    signal: AbortSignal,
    progress: (done: number) => void,
  ): Promise<void> {
    const of = Math.ceil(bytes.length / CHUNK);
    for (let n = 0; n < of; n++) {
      const plain = bytes.subarray(n * CHUNK, (n + 1) * CHUNK);
      const c = sealChunk(phone.key, phone.room, file, n, of, plain);
      const chunk = { file, n, of, bytes: bytes.length + SEAL_BYTES * of, c };
      await this.withRetries(phone, signal, () =>
        this.rooms.ask(phone, 'fput', chunk, { timeout: CHUNK_TIMEOUT, signal }),
      );
      progress(n + 1);
    }
  }

  /**
   * Announces the file to the phone. This bypasses the queue, because a file that the phone doesn't learn of counts
   * as not sent.
   */
  private async announce(
    phone: LivePhone,
    f: string,
    whole: { of: number; sha: string; size: number },
    { uid, ...about }: FileAbout,
    signal: AbortSignal,
  ): Promise<void> {
    const message: FileMessage = {
      t: 'file',
      f,
      ...whole,
      bytes: whole.size + SEAL_BYTES * whole.of,
      ...about,
      ...(uid && { uid }),
      exp: Date.now() + KEPT_ON_RELAY,
    };
    const notice = {
      title: `Sent from your ${words().computer}`,
      body: (about.title || 'A file').slice(0, 90),
      file: f,
      ...(uid && { uid }),
    };
    // The phone's answer may arrive before this request has ended.
    this.sent.set(f, { room: phone.room, name: about.name });
    if (this.sent.size > MOST_REMEMBERED) this.sent.delete(this.sent.keys().next().value!);
    const sealed = { ...envelope(phone, message, notice), push: 'file' as const };
    await this.withRetries(phone, signal, () => this.outbox.post(phone, sealed));
  }

  private async withRetries(
    phone: LivePhone,
    signal: AbortSignal,
    request: () => Promise<unknown>,
  ): Promise<void> {
    for (let attempt = 1; ; attempt++) {
      if (signal.aborted) throw stopError();
      // The owner may have removed the phone while its file was on the way.
      if (this.rooms.records()?.every(({ room }) => room !== phone.room))
        throw new RelayError(NOT_PAIRED, 410, true);
      try {
        await request();
        return;
      } catch (error) {
        if (signal.aborted) throw stopError();
        const { gone, status } = error as RelayError;
        const isTemporary = status === 0 || status === 408 || status >= 500;
        if (gone || !isTemporary || attempt === ATTEMPTS) throw error;
        await pause(attempt * WAIT_MS, signal);
      }
    }
  }

  /** Called when a phone reports that it has a file, or that it couldn't open it. */
  reply(room: string, { t, f, error }: Fields): void {
    const file = this.sent.get(text(f));
    if (file?.room !== room) return;
    const failed = t !== 'file-ok';
    this.onFile({
      f: text(f),
      room,
      name: file.name,
      state: failed ? 'failed' : 'on-phone',
      error: failed ? (text(error) || "The phone couldn't open it.").slice(0, 160) : '',
    });
  }
}

function reason(error: unknown): string {
  if (!(error instanceof RelayError)) throw error;
  if (error.gone) return "This phone isn't paired anymore.";
  // An older relay doesn't accept files.
  if (error.status === 400)
    return 'Sending to your phone needs an update on the Pelmora server. Try again later.';
  return error.message;
}
