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
/** How often to retry closing the rooms of removed phones. */
const CLOSE_MS = 5 * MINUTE;
/**
 * How old a phone's message may be. Its id is remembered for as long, so that a repeated message isn't carried out
 * twice.
 */
const OLDEST = 8 * DAY;
const MOST_SEEN = 5000;
const LONGEST_ID = 100;
/** Messages that change nothing in the office, so handling them twice does no harm. */
const READ_ONLY: readonly string[] = ['hello', 'get', 'file-ok', 'file-err'];
/** What the phone shows if Pelmora was closed after taking a message and before answering it. */
const OUTCOME_UNKNOWN =
  'Pelmora was closed before it could answer, so it may have been done or not. Look at your office before you send it again.';

/**
 * What the phone shows if a message is too old or dated in the future. Its id may have been forgotten, so it could be
 * a repeat.
 */
const WRONG_DATE =
  "This didn't reach your computer in time, or the date on one of the two is wrong, so it wasn't done. Check both dates, then send it again.";

interface Receivers {
  /** False while the office's page can't take messages. They then stay on the relay. */
  ready(): boolean;
  office(room: string, message: FromPhone): void;
  /** Called when a phone reports on a file that it was sent. */
  file(room: string, message: Fields): void;
}

/**
 * Fetches the phones' messages from the relay: every 3 seconds while a phone is open, and at least every 5 minutes while
 * it isn't.
 */
export class Polling {
  private on = false;
  private closing?: NodeJS.Timeout;

  constructor(
    private readonly rooms: Rooms,
    private readonly outbox: Outbox,
    private readonly pairing: Pairing,
    private readonly receivers: Receivers,
  ) {}

  /** Polls every phone that isn't being polled yet. */
  start(): void {
    this.on = true;
    this.closing ??= setInterval(() => void this.rooms.closeRemovedRooms(), CLOSE_MS).unref();
    void this.rooms.closeRemovedRooms();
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
    for (const [, state] of this.rooms.allStates()) {
      clearTimeout(state.timer);
      state.timer = undefined;
    }
  }

  /** Polls all phones right away, because messages may be waiting. */
  kick(): void {
    if (!this.on) return;
    const at = Date.now() + KICK_MS;
    for (const [room, state] of this.rooms.allStates())
      // Keep a poll that is due sooner. Otherwise, frequent calls would postpone it forever.
      if (!state.busy && !(state.timer && state.due <= at)) this.next(room, state, KICK_MS);
  }

  private next(room: string, state: RoomState, ms: number): void {
    clearTimeout(state.timer);
    state.due = Date.now() + ms;
    state.timer = setTimeout(() => void this.tick(room), ms);
  }

  /** Polls one phone, and schedules its next poll. */
  async tick(room: string): Promise<void> {
    const state = this.rooms.state(room);
    clearTimeout(state.timer);
    state.timer = undefined;
    state.busy = true;
    let wait: number | null;
    try {
      wait = await this.poll(room, state);
    } catch (error) {
      wait = this.afterError(room, state, error);
    }
    state.busy = false;
    if (wait !== null && this.on && this.rooms.isCurrent(room, state)) this.next(room, state, wait);
  }

  private afterError(room: string, state: RoomState, error: unknown): number | null {
    if (error instanceof RelayError && error.gone) {
      this.rooms.forget(room);
      return null;
    }
    // Without an answer, it isn't known whether the phone is still open. Assume that it isn't, or snapshots for it
    // would pile up.
    if (state.peerActive) {
      state.peerActive = false;
      this.rooms.showPhones();
    }
    return MINUTE;
  }

  /** Returns the milliseconds until the next poll, or null if the phone isn't paired anymore. */
  private async poll(room: string, state: RoomState): Promise<number | null> {
    const records = this.rooms.records();
    // The vault can't be read right now. The phone may still be paired, so try again later.
    if (!records) return MINUTE;
    let record = records.find((phone) => phone.room === room);
    if (!record) return null;
    if (expired(record)) {
      this.pairing.cancel(room);
      return null;
    }
    await this.outbox.flush(room);
    const every = Math.round(pollEvery(record, state) / SECOND);
    const acknowledged = state.ack;
    const answer = await this.rooms.ask(record, 'poll', { ack: acknowledged, every });
    state.ack = state.ack.slice(acknowledged.length);

    if (!record.key && isRecord(answer.claim) && !(await this.pairing.takeClaim(record, answer.claim)))
      return null;
    const changed = this.notePresence(record, state, answer);
    const messages = messagesOf(answer);
    let isBlocked = false;
    for (const message of messages) isBlocked = !this.take(room, state, message, isBlocked) || isBlocked;
    if (changed || messages.length > 0) this.rooms.showPhones();

    record = this.rooms.records()?.find((phone) => phone.room === room) ?? record;
    let wait = pollEvery(record, state);
    if (state.ack.length > 0) wait = Math.min(wait, 1500);
    if (isBlocked) return Math.max(wait, 3 * SECOND);
    return answer.more === true ? 200 : wait;
  }

  /** Returns true if the phone was opened or closed since the last poll. */
  private notePresence(record: PhoneRecord, state: RoomState, answer: Fields): boolean {
    const before = state.peerActive;
    state.peerSeen = number(answer.peerSeen) || 0;
    state.peerActive = answer.peerActive === true;
    if (state.peerSeen && Math.abs(state.peerSeen - record.lastSeen) > 10 * MINUTE)
      this.rooms.update(record.room, (kept) => (kept.lastSeen = state.peerSeen));
    return state.peerActive !== before;
  }

  /** Handles one message. Returns false if it has to stay on the relay. */
  private take(room: string, state: RoomState, { key, sealed }: Delivered, isBlocked: boolean): boolean {
    const record = this.rooms.records()?.find((phone) => phone.room === room);
    // A phone may already write while the owner's Yes is on its way to the relay. Its messages wait until it is
    // confirmed.
    if (!record || !isLive(record)) return false;
    const message = openMessage(record, sealed);
    if (message && !this.handle(record, state, message, isBlocked)) return false;
    state.ack.push(key);
    return true;
  }

  /**
   * Returns false if the message has to stay on the relay. If `isBlocked`, an earlier message had to stay. New tasks
   * then stay too, so that they keep their order.
   */
  private handle(record: PhoneRecord, state: RoomState, message: FromPhone, isBlocked: boolean): boolean {
    const { room } = record;
    const { i: id, t } = message;
    const at = number(message.at) || 0;
    const isReadOnly = READ_ONLY.includes(t);
    const isRepeat = state.taken.has(id) || hasSeen(record, id);
    if (!isRepeat && !isNew(record, at)) return this.handleOutdated(room, message, isReadOnly);
    // Estimates how far this computer's clock is ahead of the phone's. Requests to read something mostly arrive right
    // after they were written, so the smallest difference is the best estimate.
    if (!isRepeat && isReadOnly) state.ahead = Math.min(Date.now() - at, state.ahead ?? Infinity);
    // A repeated `get` goes to the office again if there is no saved answer, for example after a restart.
    const repeatsRead = isReadOnly && !state.asked.has(id) && !this.outbox.repeat(room, id);
    // A repeated `hello` gets the current state of the office, never a saved answer.
    const needsOffice = !isRepeat || repeatsRead || t === 'hello';
    if (needsOffice && !this.canTake(t)) return false;
    const isSaved =
      isRepeat ||
      (!isBlocked && this.rooms.update(room, (kept) => (kept.seen = withSeen(kept.seen, id, at))));
    // If the id can't be saved, as on a full disk, a task would be done and paid for again after a restart. So it has
    // to wait.
    if (!isSaved && !isReadOnly) return false;
    if (needsOffice) this.handOver(room, { ...message, at: at + (state.ahead ?? 0) });
    else this.answerRepeat(room, state, id);
    state.asked.add(id);
    state.taken.add(id);
    return true;
  }

  /** Handles a message that is too old or dated in the future. It may be a repeat, so tasks aren't carried out. */
  private handleOutdated(room: string, message: FromPhone, isReadOnly: boolean): boolean {
    const { i: id, t } = message;
    if (isReadOnly) {
      if (!this.canTake(t)) return false;
      this.handOver(room, message);
    } else if (!this.outbox.repeat(room, id))
      this.outbox.send(room, { t: 'ack', ok: false, error: WRONG_DATE, re: id });
    return true;
  }

  /** Called when a phone repeats a message because it got no answer. The office may still be working on it. */
  private answerRepeat(room: string, state: RoomState, id: string): void {
    if (this.outbox.repeat(room, id) || state.asked.has(id)) return;
    this.outbox.send(room, { t: 'ack', ok: false, error: OUTCOME_UNKNOWN, re: id });
  }

  private canTake(t: string): boolean {
    return isFileNews(t) || this.receivers.ready();
  }

  private handOver(room: string, message: FromPhone): void {
    if (isFileNews(message.t)) this.receivers.file(room, { ...message });
    else this.receivers.office(room, message);
  }
}

const isFileNews = (t: string) => /^file-(ok|err)$/.test(t);

/** Decrypts a message. Returns null if this phone didn't send it. */
function openMessage({ key, room }: PhoneRecord & { key: string }, sealed: string): FromPhone | null {
  try {
    const message = unseal(key, room, 'phone>pc', sealed);
    const isValid = isRecord(message) && text(message.t) && text(message.i).length <= LONGEST_ID;
    return isValid && message.i ? (message as FromPhone) : null;
  } catch {
    return null;
  }
}

const hasSeen = ({ seen }: PhoneRecord, id: string) => seen.some(([seenId]) => seenId === id);

function isNew({ seen }: PhoneRecord, at: number): boolean {
  const age = Date.now() - at;
  if (age > OLDEST || age < -DAY) return false;
  const times = seen.map(([, time]) => time);
  // Only the newest ids are kept. The id of an even older message may have been dropped, so it can't count as new.
  return Math.max(...times) - at < OLDEST && (seen.length < MOST_SEEN || at > Math.min(...times));
}

/**
 * Adds an id and drops outdated ones. Their age is measured by the phone's clock. If it were measured by this
 * computer's, a wrong date would drop ids too early, and tasks could be done twice.
 */
function withSeen(seen: PhoneRecord['seen'], id: string, at: number): PhoneRecord['seen'] {
  const newest = Math.max(at, ...seen.map(([, time]) => time));
  const fresh = seen.filter(([seenId, time]) => seenId !== id && newest - time < OLDEST);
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
