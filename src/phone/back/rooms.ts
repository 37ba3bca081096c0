import { fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { PhoneListEntry } from '../core/channels.js';
import type { Relay } from './relay.js';
import type { PhoneRecord } from './sealing.js';

/** The part of the key vault that phones need. */
export interface PhoneVault {
  /** Null while the vault can't be read: nothing may be concluded from that. */
  readFine(): Fields | null;
  /** False when the change wasn't kept. */
  update(change: (secrets: Fields) => void): boolean;
}

/** A message on its way to the relay. */
export interface Outgoing {
  id: string;
  c: string;
  notice?: string;
  push?: 'file';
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
  flushTimer?: NodeJS.Timeout;
  flushing?: Promise<void>;
  queue: Outgoing[];
  /** Messages taken in this run, also when the vault couldn't note them. */
  taken: Set<string>;
}

const UNREADABLE =
  "Pelmora couldn't open its encrypted settings file right now (another program may be using it). Wait a moment and try again.";

export const isLive = (record: PhoneRecord): record is PhoneRecord & { key: string } =>
  Boolean(record.key) && !record.held;

/** The phones of this computer: their records in the vault, and how each one's room stands now. */
export class Rooms {
  private readonly states = new Map<string, RoomState>();
  private shown: PhoneListEntry[] = [];

  constructor(
    private readonly vault: PhoneVault,
    private readonly relay: Relay,
    private readonly onStatus: (phones: PhoneListEntry[]) => void,
  ) {}

  /** Read anew every time; null while the vault can't be read. */
  records(): PhoneRecord[] | null {
    const secrets = this.vault.readFine();
    return secrets && recordsOf(secrets);
  }

  /** For what the owner asked for: fails with a sentence while the vault can't be read. */
  readable(): PhoneRecord[] {
    const records = this.records();
    if (!records) throw new PlainError(UNREADABLE);
    return records;
  }

  live(): (PhoneRecord & { key: string })[] {
    return (this.records() ?? []).filter(isLive);
  }

  /** False when the change wasn't kept. */
  add(record: PhoneRecord): boolean {
    return this.vault.update((secrets) => (secrets.phones = [...recordsOf(secrets), record]));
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

  /** Drops the phone on this side. False when the vault still holds it. */
  forget(room: string): boolean {
    const state = this.states.get(room);
    clearTimeout(state?.timer);
    clearTimeout(state?.flushTimer);
    this.states.delete(room);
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
      queue: [],
      taken: new Set(),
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

function recordsOf(secrets: Fields): PhoneRecord[] {
  return list(secrets.phones).filter((one) => text(fields(one).room) !== '') as PhoneRecord[];
}
