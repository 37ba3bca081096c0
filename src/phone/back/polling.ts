import { number, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import type { FromPhone } from '../core/messages.js';
import type { Outbox } from './outbox.js';
import { CLAIM_WINDOW, HOLD_WINDOW, type Pairing } from './pairing.js';
import { messagesOf, RelayError, type Delivered } from './relay.js';
import { isLive, type Rooms, type RoomState } from './rooms.js';
import { unseal, type PhoneRecord } from './sealing.js';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const KICK_MS = 300;
/** How often the relay is told again of phones that were removed. */
const CLOSE_MS = 5 * MINUTE;
/** How long a phone's message may be on its way, and so how long its id has to be remembered. */
const OLDEST = 8 * DAY;
const MOST_SEEN = 5000;
const LONGEST_ID = 100;
/** Their answers are made anew at any time. `file-ok` and `file-err` have none. */
const READS: readonly string[] = ['hello', 'get', 'file-ok', 'file-err'];
/** Pelmora ended between taking a message and answering it. */
const NOBODY_KNOWS =
  'Pelmora was closed before it could answer, so it may have been done or not. Look at your office before you send it again.';

/** Nobody remembers any more what came that long ago, so it could be a second time. */
const OTHER_TIME =
  "This didn't reach your computer in time, or the date on one of the two is wrong, so it wasn't done. Check both dates, then send it again.";

interface Takers {
  /** False while the office can't take messages: they stay on the relay. */
  ready(): boolean;
  office(room: string, message: FromPhone): void;
  /** What a phone says about a file that it was sent. */
  file(room: string, message: Fields): void;
}

/** Fetches what phones left on the relay: often while a phone is in use, seldom when it isn't. */
export class Polling {
  private on = false;
  private closing?: NodeJS.Timeout;

  constructor(
    private readonly rooms: Rooms,
    private readonly outbox: Outbox,
    private readonly pairing: Pairing,
    private readonly takers: Takers,
  ) {}

  /** Polls every phone that isn't being polled yet. */
  start(): void {
    this.on = true;
    this.closing ??= setInterval(() => void this.rooms.closeLeft(), CLOSE_MS).unref();
    void this.rooms.closeLeft();
    const records = this.rooms.records();
    if (!records) return void setTimeout(() => this.on && this.start(), MINUTE).unref();
    for (const { room } of records) {
      const { timer, busy } = this.rooms.state(room);
      if (!timer && !busy) void this.tick(room);
    }
  }

  stop(): void {
    this.on = false;
    clearInterval(this.closing);
    this.closing = undefined;
    for (const [, state] of this.rooms.known()) {
      clearTimeout(state.timer);
      state.timer = undefined;
    }
  }

  /** Something may be waiting: asks for all phones at once. */
  kick(): void {
    if (!this.on) return;
    const at = Date.now() + KICK_MS;
    for (const [room, state] of this.rooms.known())
      // Asked again and again, it must not be put off each time.
      if (!state.busy && !(state.timer && state.due <= at)) this.next(room, state, KICK_MS);
  }

  private next(room: string, state: RoomState, ms: number): void {
    clearTimeout(state.timer);
    state.due = Date.now() + ms;
    state.timer = setTimeout(() => void this.tick(room), ms);
  }

  /** One poll; it plans the next one itself. */
  async tick(room: string): Promise<void> {
    const state = this.rooms.state(room);
    clearTimeout(state.timer);
    state.timer = undefined;
    state.busy = true;
    let wait: number | null;
    try {
      wait = await this.poll(room, state);
    } catch (error) {
      wait = this.failed(room, state, error);
    }
    state.busy = false;
    // A phone that was removed meanwhile has another state or none.
    if (wait !== null && this.on && this.rooms.holds(room, state)) this.next(room, state, wait);
  }

  private failed(room: string, state: RoomState, error: unknown): number | null {
    if (error instanceof RelayError && error.gone) {
      this.rooms.forget(room);
      return null;
    }
    // Nobody knows now whether the phone is open, and snapshots for it would only pile up.
    if (state.peerActive) {
      state.peerActive = false;
      this.rooms.tell();
    }
    return MINUTE;
  }

  /** Milliseconds until the next poll; null when the phone is no longer one of ours. */
  private async poll(room: string, state: RoomState): Promise<number | null> {
    const records = this.rooms.records();
    // Only a vault that was read can say that a phone is gone.
    if (!records) return MINUTE;
    let record = records.find((one) => one.room === room);
    if (!record) return null;
    if (expired(record)) {
      this.pairing.cancel(room);
      return null;
    }
    await this.outbox.flush(room);
    const every = Math.round(pollEvery(record, state) / SECOND);
    const sent = state.ack;
    const answer = await this.rooms.ask(record, 'poll', { ack: sent, every });
    state.ack = state.ack.slice(sent.length);

    if (!record.key && isRecord(answer.claim) && !(await this.pairing.takeClaim(record, answer.claim)))
      return null;
    const changed = this.notePresence(record, state, answer);
    const messages = messagesOf(answer);
    let held = false;
    for (const message of messages) held = !this.take(room, state, message, held) || held;
    if (changed || messages.length > 0) this.rooms.tell();

    record = this.rooms.records()?.find((one) => one.room === room) ?? record;
    let wait = pollEvery(record, state);
    if (state.ack.length > 0) wait = Math.min(wait, 1500);
    if (held) return Math.max(wait, 3 * SECOND);
    return answer.more === true ? 200 : wait;
  }

  /** True when the phone was opened or put away. */
  private notePresence(record: PhoneRecord, state: RoomState, answer: Fields): boolean {
    const before = state.peerActive;
    state.peerSeen = number(answer.peerSeen) || 0;
    state.peerActive = answer.peerActive === true;
    if (state.peerSeen && Math.abs(state.peerSeen - record.lastSeen) > 10 * MINUTE)
      this.rooms.update(record.room, (kept) => (kept.lastSeen = state.peerSeen));
    return state.peerActive !== before;
  }

  /**
   * False when the message has to wait on the relay. `held`: one before it does, and from then on only what asks to see
   * something is taken.
   */
  private take(room: string, state: RoomState, { key, sealed }: Delivered, held: boolean): boolean {
    const record = this.rooms.records()?.find((one) => one.room === room);
    // What comes before the relay's answer to the owner's Yes waits for it.
    if (!record || !isLive(record)) return false;
    const message = opened(record, sealed);
    if (message) {
      const { i: id, t } = message;
      const at = number(message.at) || 0;
      const known = state.taken.has(id) || hasSeen(record, id);
      if (!known && !isNew(record, at)) {
        if (READS.includes(t)) {
          if (!this.canTake(t)) return false;
          this.handOver(room, message);
        } else if (!this.outbox.repeat(room, id))
          this.outbox.send(room, { t: 'ack', ok: false, error: OTHER_TIME, re: id });
        return acknowledge(state, key);
      }
      // Either clock may be wrong. What a phone asks to see it mostly asks at once; no message is here before it was written.
      if (!known && READS.includes(t)) state.ahead = Math.min(Date.now() - at, state.ahead ?? Infinity);
      // What only asks to see something may be asked again after a restart.
      const again = READS.includes(t) && !state.asked.has(id) && !this.outbox.repeat(room, id);
      // The office as it is now; no answer to it is kept.
      const anew = !known || again || t === 'hello';
      if (anew && !this.canTake(t)) return false;
      const noted =
        known || (!held && this.rooms.update(room, (kept) => (kept.seen = withSeen(kept.seen, id, at))));
      // What can't be noted, as on a full disk, would be done and paid for again after a restart.
      if (!noted && !READS.includes(t)) return false;
      if (anew) this.handOver(room, { ...message, at: at + (state.ahead ?? 0) });
      else this.askedAgain(room, state, id);
      state.asked.add(id);
      state.taken.add(id);
    }
    return acknowledge(state, key);
  }

  /** The phone never got its answer: the office may still be at work on it. */
  private askedAgain(room: string, state: RoomState, id: string): void {
    if (this.outbox.repeat(room, id) || state.asked.has(id)) return;
    this.outbox.send(room, { t: 'ack', ok: false, error: NOBODY_KNOWS, re: id });
  }

  private canTake(t: string): boolean {
    return isFileNews(t) || this.takers.ready();
  }

  private handOver(room: string, message: FromPhone): void {
    if (isFileNews(message.t)) this.takers.file(room, { ...message });
    else this.takers.office(room, message);
  }
}

const isFileNews = (t: string) => /^file-(ok|err)$/.test(t);

function acknowledge(state: RoomState, key: string): true {
  state.ack.push(key);
  return true;
}

/** Null for whatever this phone didn't send. */
function opened({ key, room }: PhoneRecord & { key: string }, sealed: string): FromPhone | null {
  try {
    const message = unseal(key, room, 'phone>pc', sealed);
    const whole = isRecord(message) && text(message.t) && text(message.i).length <= LONGEST_ID;
    return whole && message.i ? (message as FromPhone) : null;
  } catch {
    return null;
  }
}

const hasSeen = ({ seen }: PhoneRecord, id: string) => seen.some(([one]) => one === id);

function isNew({ seen }: PhoneRecord, at: number): boolean {
  const age = Date.now() - at;
  if (age > OLDEST || age < -DAY) return false;
  const times = seen.map(([, time]) => time);
  // The oldest were dropped: nobody can tell any more whether it was among them.
  return Math.max(...times) - at < OLDEST && (seen.length < MOST_SEEN || at > Math.min(...times));
}

/** By the phone's own times: under a wrong date of this computer's it would forget what it did, and do it again. */
function withSeen(seen: PhoneRecord['seen'], id: string, at: number): PhoneRecord['seen'] {
  const newest = Math.max(at, ...seen.map(([, time]) => time));
  const fresh = seen.filter(([one, time]) => one !== id && newest - time < OLDEST);
  return [...fresh, [id, at] satisfies [string, number]].sort((a, b) => a[1] - b[1]).slice(-MOST_SEEN);
}

function expired({ key, confirm, created, held, heldAt = 0 }: PhoneRecord): boolean {
  const now = Date.now();
  if (!key) return !confirm || now - created > CLAIM_WINDOW;
  return held === true && now - heldAt > HOLD_WINDOW;
}

/** Milliseconds between two polls of a phone. */
function pollEvery(
  record: PhoneRecord,
  state: Pick<RoomState, 'fastUntil' | 'peerActive' | 'peerSeen'>,
): number {
  const now = Date.now();
  if (record.held) return now - (record.heldAt ?? 0) < HOLD_WINDOW ? 4 * SECOND : SECOND;
  if (!record.key) {
    if (now - record.created >= CLAIM_WINDOW) return SECOND;
    return now < state.fastUntil ? 3 * SECOND : 10 * SECOND;
  }
  if (state.peerActive || now < state.fastUntil) return 3 * SECOND;
  const away = now - (state.peerSeen || record.lastSeen || record.claimed || 0);
  if (away < HOUR) return 30 * SECOND;
  return away < 7 * DAY ? 2 * MINUTE : 5 * MINUTE;
}
