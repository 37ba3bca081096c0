import { fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { PhoneListEntry } from '../core/channels.js';
import type { MailFile } from './mail.js';
import type { Relay, RelayError } from './relay.js';
import type { PhoneRecord } from './sealing.js';

/** The part of the key vault that phones need. */
export interface PhoneVault {
  /** Null while the vault can't be read: nothing may be concluded from that. */
  readFine(): Fields | null;
  /** False when the change wasn't kept. */
  update(change: (secrets: Fields) => void): boolean;
  /** The same, and fails with the reason. */
  edit(change: (secrets: Fields) => void): void;
  /** Why it can't be read, in the owner's words; empty when it can. */
  trouble(): string;
}

/** A room of a phone that was removed here, which the relay doesn't know yet. */
interface LeftRoom {
  room: string;
  pc: string;
  op: 'cancel' | 'unpair';
  at: number;
}

/** What is known of a phone only while the program runs. */
export interface RoomState {
  /** The relay's keys of messages that were taken or dropped. */
  ack: string[];
  peerSeen: number;
  peerActive: boolean;
  timer?: NodeJS.Timeout;
  /** When that one runs. */
  due: number;
  /** Asked often until then. */
  fastUntil: number;
  busy: boolean;
  /** How far this computer's clock is ahead of the phone's, once that has asked to see something. */
  ahead?: number;
  flushTimer?: NodeJS.Timeout;
  flushing?: Promise<void>;
  /** Messages taken in this run, also when the vault couldn't note them. */
  taken: Set<string>;
  /** Those that the page was given; a new page knows nothing of them. */
  asked: Set<string>;
}

const MOST_LEFT = 50;
const LONGEST_LEFT = 30 * 24 * 3_600_000;
/** It could be read again a moment later. */
const UNREADABLE =
  "Pelmora couldn't open its encrypted settings file right now (another program may be using it). Wait a moment and try again.";

export const isLive = (record: PhoneRecord): record is PhoneRecord & { key: string } =>
  Boolean(record.key) && !record.held;

/** The phones of this computer: their records in the vault, and how each one's room stands now. */
export class Rooms {
  private readonly states = new Map<string, RoomState>();
  private shown: PhoneListEntry[] = [];
  private lastRead: PhoneRecord[] = [];

  constructor(
    private readonly vault: PhoneVault,
    private readonly relay: Relay,
    readonly mail: MailFile,
    private readonly onStatus: (phones: PhoneListEntry[]) => void,
  ) {}

  /** Read anew every time; null while the vault can't be read. */
  records(): PhoneRecord[] | null {
    const secrets = this.vault.readFine();
    if (!secrets) return null;
    return (this.lastRead = recordsOf(secrets));
  }

  /** For what the owner asked for: fails with a sentence while the vault can't be read. */
  readable(): PhoneRecord[] {
    const records = this.records();
    if (!records) throw new PlainError(this.vault.trouble() || UNREADABLE);
    return records;
  }

  /** While the vault can't be read, those of before: an alert in the night waits for them until it can. */
  live(): (PhoneRecord & { key: string })[] {
    return (this.records() ?? this.lastRead).filter(isLive);
  }

  /** Fails with the reason when it can't be kept; without a record it only tries. */
  add(record?: PhoneRecord): void {
    this.vault.edit((secrets) => {
      secrets.phones = [...recordsOf(secrets), ...(record ? [record] : [])];
    });
  }

  /** False when the change wasn't kept. */
  update(room: string, change: (record: PhoneRecord) => void): boolean {
    let found = false;
    const kept = this.vault.update((secrets) => {
      const records = recordsOf(secrets);
      const record = records.find((one) => one.room === room);
      if (record) change(record);
      found = record !== undefined;
      secrets.phones = records;
    });
    return kept && found;
  }

  /**
   * Removes a phone at once: with its key gone it can neither read nor ask anything, whatever the relay says. Its
   * room there is closed as soon as the relay listens. False when the vault still holds the phone.
   */
  leave(room: string, op: LeftRoom['op']): boolean {
    const pc = this.records()?.find((one) => one.room === room)?.pc;
    const kept =
      pc === undefined ||
      this.vault.update((secrets) => {
        secrets.phones = recordsOf(secrets).filter((one) => one.room !== room);
        secrets.phonesLeft = [...leftIn(secrets), { room, pc, op, at: Date.now() }].slice(-MOST_LEFT);
      });
    const gone = this.forget(room) && kept;
    void this.closeLeft();
    return gone;
  }

  /** Tells the relay of the phones that were removed. What it doesn't take is told again later. */
  async closeLeft(): Promise<void> {
    for (const { room, pc, op } of leftIn(this.vault.readFine() ?? {})) {
      const close = (how: string) => this.relay({ op: how, room, side: 'pc', secret: pc });
      const closed = await close(op)
        // An older relay knows no other word.
        .catch((error: RelayError) => (error.status === 400 ? close('unpair') : Promise.reject(error)))
        .then(
          () => true,
          (error: RelayError) => error.gone,
        );
      if (closed)
        this.vault.update(
          (secrets) => (secrets.phonesLeft = leftIn(secrets).filter((one) => one.room !== room)),
        );
    }
  }

  /** Drops the phone on this side. False when the vault still holds it. */
  forget(room: string): boolean {
    const state = this.states.get(room);
    clearTimeout(state?.timer);
    clearTimeout(state?.flushTimer);
    this.states.delete(room);
    this.mail.forget(room);
    const gone =
      this.records()?.every((one) => one.room !== room) ||
      this.vault.update(
        (secrets) => (secrets.phones = recordsOf(secrets).filter((one) => one.room !== room)),
      );
    this.tell();
    return gone;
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

  known(): [room: string, state: RoomState][] {
    return [...this.states];
  }

  /** False once the phone was removed, also when it came back since. */
  holds(room: string, state: RoomState): boolean {
    return this.states.get(room) === state;
  }

  /** A request about one room, with this computer's secret for it. */
  ask(record: PhoneRecord, op: string, more: Fields = {}, options?: Parameters<Relay>[1]): Promise<Fields> {
    return this.relay({ op, room: record.room, side: 'pc', secret: record.pc, ...more }, options);
  }

  /** As the page shows them. While the vault can't be read, nothing has changed. */
  list(): PhoneListEntry[] {
    const records = this.records();
    if (records) this.shown = records.map((record) => this.entry(record));
    return this.shown;
  }

  tell(): void {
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

/** The relay itself closes rooms that nobody uses. */
const leftIn = (secrets: Fields) =>
  (list(secrets.phonesLeft) as LeftRoom[]).filter(({ at }) => Date.now() - at < LONGEST_LEFT);

function recordsOf(secrets: Fields): PhoneRecord[] {
  return list(secrets.phones).filter((one) => text(fields(one).room) !== '') as PhoneRecord[];
}
