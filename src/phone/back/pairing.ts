import { sysText } from '../../base/core/system_words.js';
import { createECDH, randomBytes } from 'node:crypto';
import { hostname } from 'node:os';
import { qrPicture } from '../../base/back/qr_picture.js';
import { freeName } from '../../base/core/free_name.js';
import type { Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';
import { RelayError, type Relay } from './relay.js';
import { isLive, type Rooms } from './rooms.js';
import { finishPairing, type PhoneRecord } from './sealing.js';

const MINUTE = 60_000;
/** The relay accepts a code for 10 minutes. The other 5 allow for clocks that differ. */
export const CLAIM_WINDOW = 15 * MINUTE;
/** How long the owner may take to compare the four digits. */
export const HOLD_WINDOW = 5 * MINUTE;
const FAST_AFTER_YES = 10 * MINUTE;
const MOST_PHONES = 3;
const CODE_MINUTES = 10;

const ENDED = 'This pairing was canceled or ran out of time. Pair the phone again.';
const NOT_SCANNED = 'No phone has scanned the code yet.';
const NOT_KEPT = sysText`The phone couldn't be saved on this PC. Restart Pelmora, then pair it again.`;

interface PairingCode {
  room: string;
  url: string;
  /** A PNG data URL. */
  qr: string;
  minutes: number;
}

/** Pairs phones, from showing the QR code to the owner's Yes. Also renames and removes them. */
export class Pairing {
  constructor(
    private readonly rooms: Rooms,
    private readonly relay: Relay,
    private readonly site: string,
    /** This installation's credential at the relay. Empty if it can't be saved. */
    private readonly account: () => string,
  ) {}

  async pair(): Promise<PairingCode> {
    // `recordsOrThrow` matters here: the request `prune` closes all rooms that it doesn't list. If the phones couldn't
    // be read and the list were empty, all of them would be disconnected.
    for (const record of this.rooms.recordsOrThrow()) if (!isLive(record)) this.cancel(record.room);
    const account = this.account();
    if (!account) {
      this.rooms.add();
      throw new PlainError(NOT_KEPT);
    }
    const records = this.rooms.recordsOrThrow();
    await ignoreRefusal(this.relay({ op: 'prune', account, keep: records.map(({ room }) => room) }));
    if (records.filter(isLive).length >= MOST_PHONES)
      throw new PlainError('You can pair up to 3 phones. Remove one first.');

    const keys = createECDH('prime256v1');
    const pcPub = keys.generateKeys('base64url');
    const claimAuth = secret(32);
    const record: PhoneRecord & { qk: string } = {
      room: secret(16),
      pc: secret(32),
      qk: secret(32),
      priv: keys.getPrivateKey('base64url'),
      name: this.freeName(),
      created: Date.now(),
      lastSeen: 0,
      seen: [],
      confirm: true,
    };
    const { room, pc, qk } = record;
    const url = `${this.site}/phone/#p=${[room, claimAuth, qk, pcPub, computerName()].join('.')}`;
    const picture = qrPicture(url, { quiet: 4, ecc: 'M' });
    const qr = `data:image/png;base64,${Buffer.from(picture).toString('base64')}`;
    await this.relay({ op: 'create', account, room, pcAuth: pc, claimAuth, pcPub, confirm: true });
    try {
      this.rooms.add(record);
    } catch (error) {
      await this.rooms.ask(record, 'cancel').catch(() => {});
      throw error;
    }
    this.rooms.state(room).fastUntil = Date.now() + CLAIM_WINDOW;
    return { room, url, qr, minutes: CODE_MINUTES };
  }

  /**
   * Called when a phone has scanned the code. Returns false and closes the room if the phone can't prove that it saw
   * our code.
   */
  async takeClaim(record: PhoneRecord, claim: Fields): Promise<boolean> {
    const keyAndCode = finishPairing(record, claim);
    if (!keyAndCode) {
      this.rooms.remove(record.room, 'unpair');
      return false;
    }
    const now = Date.now();
    const claimed = typeof claim.at === 'number' ? claim.at : now;
    this.rooms.update(record.room, (kept) => {
      Object.assign(kept, keyAndCode, { claimed, held: true, heldAt: now });
      delete kept.priv;
      delete kept.qk;
    });
    this.rooms.showPhones();
    return true;
  }

  /** Called when the owner has confirmed that both screens show the same four digits. */
  async confirm(room: string): Promise<void> {
    const record = this.rooms.recordsOrThrow().find((phone) => phone.room === room);
    if (!record) throw new PlainError(ENDED);
    if (!record.key) throw new PlainError(NOT_SCANNED);
    if (!record.held) return;
    try {
      await this.rooms.ask(record, 'confirm');
    } catch (error) {
      throw this.confirmError(room, error);
    }
    const isSaved = this.rooms.update(room, (live) => {
      delete live.held;
      delete live.heldAt;
    });
    if (!isSaved) {
      // Cancel the pairing. Otherwise the phone would seem connected, and be cut off minutes later.
      await this.rooms.ask(record, 'cancel').catch(() => {});
      this.rooms.forget(room);
      throw new PlainError(NOT_KEPT);
    }
    this.rooms.state(room).fastUntil = Date.now() + FAST_AFTER_YES;
    this.rooms.showPhones();
  }

  private confirmError(room: string, error: unknown): unknown {
    if (!(error instanceof RelayError) || error.offline) return error;
    if (error.gone || error.status === 404 || error.status === 410) {
      this.rooms.forget(room);
      return new PlainError(ENDED);
    }
    if (error.status === 409) return new PlainError(NOT_SCANNED);
    return new PlainError("The phone couldn't be confirmed right now. Try again in a moment.");
  }

  /** Called when the digits differ, the pairing window is closed or time runs out. */
  cancel(room: string): void {
    const record = this.rooms.recordsOrThrow().find((phone) => phone.room === room);
    this.drop(room, record && !isLive(record) ? 'cancel' : 'unpair');
  }

  unpair(room: string): void {
    this.rooms.recordsOrThrow();
    this.drop(room, 'unpair');
  }

  rename(room: string, name: string): void {
    const newName = name.slice(0, 40) || this.freeName(room);
    this.rooms.update(room, (record) => (record.name = newName));
  }

  /** Returns "Phone", or "Phone 2" if that name is taken. */
  private freeName(exceptRoom?: string): string {
    const taken = (this.rooms.records() ?? [])
      .filter(({ room }) => room !== exceptRoom)
      .map(({ name }) => name);
    return freeName('Phone', taken);
  }

  private drop(room: string, op: 'cancel' | 'unpair'): void {
    if (!this.rooms.remove(room, op))
      throw new PlainError(
        sysText`The phone couldn't be removed from this PC. Restart Pelmora, then try again.`,
      );
  }
}

/** Throws only if the relay can't be reached. Pairing also works if the relay refuses the request. */
async function ignoreRefusal(request: Promise<unknown>): Promise<void> {
  try {
    await request;
  } catch (error) {
    if (error instanceof RelayError && !error.offline) return;
    throw error;
  }
}

const secret = (bytes: number) => randomBytes(bytes).toString('base64url');

function computerName(): string {
  // Cut between whole characters, because encodeURIComponent throws at half an emoji. Dots are escaped, because they
  // separate the parts of the link.
  return encodeURIComponent([...hostname()].slice(0, 40).join('')).replaceAll('.', '%2E');
}
