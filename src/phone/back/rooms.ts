import { fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { PhoneListEntry } from '../core/channels.js';
import type { MailFile } from './mail.js';
import type { Relay, RelayError } from './relay.js';
import type { PhoneRecord } from './sealing.js';

/** The part of the key vault that phones need. */
export interface PhoneVault {
  /** Null while the vault can't be read. That doesn't mean that there are no phones. */
  readFine(): Fields | null;
  /** Returns false if the change couldn't be saved. */
  update(change: (secrets: Fields) => void): boolean;
  /** Like `update`, but throws the reason if the change can't be saved. */
  edit(change: (secrets: Fields) => void): void;
  /** Returns why the vault can't be read, as a message for the owner, or an empty string if it can. */
  trouble(): string;
}

/** The room of a removed phone, kept until the relay has closed it. */
interface RemovedRoom {
  room: string;
  pc: string;
  op: 'cancel' | 'unpair';
  at: number;
}

/** A phone's state while Pelmora runs. It isn't saved. */
export interface RoomState {
  /** The relay's keys of handled messages. The next poll tells the relay to delete them. */
  ack: string[];
  peerSeen: number;
  peerActive: boolean;
  timer?: NodeJS.Timeout;
  /** When `timer` fires. */
  due: number;
  /** Until then, the phone is polled often. */
  fastUntil: number;
  busy: boolean;
  /**
   * How far this computer's clock is ahead of the phone's, in milliseconds. Missing until the phone has asked to read
   * something.
   */
  ahead?: number;
  flushTimer?: NodeJS.Timeout;
  flushing?: Promise<void>;
  /** Ids of messages handled since Pelmora started, even if the vault couldn't save them. */
  taken: Set<string>;
  /** Ids of messages that the office's page has got since it was loaded. */
  asked: Set<string>;
}

const MOST_REMOVED = 50;
const REMOVED_KEPT = 30 * 24 * 3_600_000;
const UNREADABLE =
  "Pelmora couldn't open its encrypted settings file right now (another program may be using it). Wait a moment and try again.";

export const isLive = (record: PhoneRecord): record is PhoneRecord & { key: string } =>
  Boolean(record.key) && !record.held;

/** The phones of this computer: their saved records, and the current state of each. */
export class Rooms {
  private readonly states = new Map<string, RoomState>();
  private lastList: PhoneListEntry[] = [];
  private lastRead: PhoneRecord[] = [];

  constructor(
    private readonly vault: PhoneVault,
    private readonly relay: Relay,
    readonly mail: MailFile,
    private readonly onStatus: (phones: PhoneListEntry[]) => void,
  ) {}

  /** Reads the vault each time. Null while the vault can't be read. */
  records(): PhoneRecord[] | null {
    const secrets = this.vault.readFine();
    if (!secrets) return null;
    return (this.lastRead = recordsOf(secrets));
  }

  /** Like `records`, but throws a message for the owner if the vault can't be read. */
  recordsOrThrow(): PhoneRecord[] {
    const records = this.records();
    if (!records) throw new PlainError(this.vault.trouble() || UNREADABLE);
    return records;
  }

  /**
   * The live phones. While the vault can't be read, returns those last read, so that an alert at night is still
   * queued for them.
   */
  live(): (PhoneRecord & { key: string })[] {
    return (this.records() ?? this.lastRead).filter(isLive);
  }

  /** Throws the reason if the record can't be saved. Without a record, it only checks that the vault can be written. */
  add(record?: PhoneRecord): void {
    this.vault.edit((secrets) => {
      secrets.phones = [...recordsOf(secrets), ...(record ? [record] : [])];
    });
  }

  /** Returns false if the phone is gone or the change couldn't be saved. */
  update(room: string, change: (record: PhoneRecord) => void): boolean {
    let exists = false;
    const isSaved = this.vault.update((secrets) => {
      const records = recordsOf(secrets);
      const record = records.find((phone) => phone.room === room);
      if (record) change(record);
      exists = record !== undefined;
      secrets.phones = records;
    });
    return isSaved && exists;
  }

  /**
   * Removes a phone at once: without its key, it can neither read nor request anything. The relay closes its room as
   * soon as it can be reached. Returns false if the phone is still in the vault.
   */
  remove(room: string, op: RemovedRoom['op']): boolean {
    const pc = this.records()?.find((phone) => phone.room === room)?.pc;
    const isSaved =
      pc === undefined ||
      this.vault.update((secrets) => {
        secrets.phones = recordsOf(secrets).filter((phone) => phone.room !== room);
        secrets.phonesLeft = [...removedRooms(secrets), { room, pc, op, at: Date.now() }].slice(
          -MOST_REMOVED,
        );
      });
    const isDeleted = this.forget(room) && isSaved;
    void this.closeRemovedRooms();
    return isDeleted;
  }

  /** Asks the relay to close the rooms of removed phones. Failed requests are repeated later. */
  async closeRemovedRooms(): Promise<void> {
    for (const { room, pc, op } of removedRooms(this.vault.readFine() ?? {})) {
      const close = (how: string) => this.relay({ op: how, room, side: 'pc', secret: pc });
      const closed = await close(op)
        // An older relay only knows `unpair`.
        .catch((error: RelayError) => (error.status === 400 ? close('unpair') : Promise.reject(error)))
        .then(
          () => true,
          (error: RelayError) => error.gone,
        );
      if (closed)
        this.vault.update(
          (secrets) =>
            (secrets.phonesLeft = removedRooms(secrets).filter((removed) => removed.room !== room)),
        );
    }
  }

  /** Deletes the phone on this computer only. Returns false if it is still in the vault. */
  forget(room: string): boolean {
    const state = this.states.get(room);
    clearTimeout(state?.timer);
    clearTimeout(state?.flushTimer);
    this.states.delete(room);
    this.mail.forget(room);
    const isDeleted =
      this.records()?.every((phone) => phone.room !== room) ||
      this.vault.update(
        (secrets) => (secrets.phones = recordsOf(secrets).filter((phone) => phone.room !== room)),
      );
    this.showPhones();
    return isDeleted;
  }

  state(room: string): RoomState {
    const known = this.states.get(room);
    if (known) return known;
    const state: RoomState = {
      ack: [],
      peerSeen: 0,
      peerActive: false,
      due: 0,
      fastUntil: 0,
      busy: false,
      taken: new Set(),
      asked: new Set(),
    };
    this.states.set(room, state);
    return state;
  }

  allStates(): [room: string, state: RoomState][] {
    return [...this.states];
  }

  /** False once the phone was removed. */
  isCurrent(room: string, state: RoomState): boolean {
    return this.states.get(room) === state;
  }

  /** Sends the relay a request about one phone's room. */
  ask(record: PhoneRecord, op: string, more: Fields = {}, options?: Parameters<Relay>[1]): Promise<Fields> {
    return this.relay({ op, room: record.room, side: 'pc', secret: record.pc, ...more }, options);
  }

  /** The phones as the page lists them. While the vault can't be read, returns the last list. */
  list(): PhoneListEntry[] {
    const records = this.records();
    if (records) this.lastList = records.map((record) => this.entry(record));
    return this.lastList;
  }

  showPhones(): void {
    this.onStatus(this.list());
  }

  private entry(record: PhoneRecord): PhoneListEntry {
    const state = this.states.get(record.room);
    const { room, name, created, claimed = 0, held = false, code = '', lastSeen } = record;
    const pending = !isLive(record);
    const peerSeen = state?.peerSeen || lastSeen || 0;
    return {
      room,
      name,
      created,
      claimed,
      pending,
      held,
      code,
      peerSeen,
      active: state?.peerActive ?? false,
    };
  }
}

/** Older entries can be dropped, because the relay closes unused rooms itself. */
const removedRooms = (secrets: Fields) =>
  (list(secrets.phonesLeft) as RemovedRoom[]).filter(({ at }) => Date.now() - at < REMOVED_KEPT);

function recordsOf(secrets: Fields): PhoneRecord[] {
  return list(secrets.phones).filter((phone) => text(fields(phone).room) !== '') as PhoneRecord[];
}
