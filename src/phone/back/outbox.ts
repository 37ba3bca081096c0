import { randomBytes } from 'node:crypto';
import { text } from '../../base/core/read.js';
import type { PhoneNotice } from '../core/messages.js';
import type { Message } from './offer.js';
import type { RelayError } from './relay.js';
import type { Outgoing } from './mail.js';
import { isLive, type Rooms, type RoomState } from './rooms.js';
import { seal, type PhoneRecord } from './sealing.js';

const LONGEST = 1_400_000;
const GATHER_MS = 250;

/** Sends messages to phones. They wait here until the relay has accepted them. */
export class Outbox {
  constructor(private readonly rooms: Rooms) {}

  /** Sends to one phone, or to all paired phones if `room` is null. Never throws. */
  send(
    room: string | null,
    message: Message,
    { notice, ifActive = false }: { notice?: PhoneNotice; ifActive?: boolean } = {},
  ): void {
    for (const record of this.rooms.live()) {
      if (room !== null && record.room !== room) continue;
      const state = this.rooms.state(record.room);
      if (ifActive && !state.peerActive) continue;
      const sealed = envelope(record, message, notice);
      if (sealed.c.length > LONGEST) continue;
      this.rooms.mail.add(record.room, { ...sealed, ...(ifActive && { now: true }) }, text(message.re));
      this.flushSoon(record.room, state);
    }
  }

  /** Sends the saved answer again, because the phone has repeated its message. Returns false if there is no answer. */
  repeat(room: string, id: string): boolean {
    const { mail } = this.rooms;
    const [, answer] = mail.of(room).answers.find(([re]) => re === id) ?? [];
    if (answer && !mail.of(room).queue.some((message) => message.id === answer.id)) mail.add(room, answer);
    if (answer) this.flushSoon(room, this.rooms.state(room));
    return answer !== undefined;
  }

  private flushSoon(room: string, state: RoomState): void {
    state.flushTimer ??= setTimeout(() => {
      state.flushTimer = undefined;
      void this.flush(room);
    }, GATHER_MS);
  }

  /** Sends the waiting messages in order. If the relay can't be reached, they go on waiting. */
  async flush(room: string): Promise<void> {
    const record = this.rooms.records()?.find((phone) => phone.room === room);
    if (!record || !isLive(record)) return;
    const state = this.rooms.state(room);
    state.flushing ??= this.sendWaiting(record, state).finally(() => (state.flushing = undefined));
    await state.flushing;
  }

  private async sendWaiting(record: PhoneRecord, state: RoomState): Promise<void> {
    const { mail } = this.rooms;
    while (this.rooms.isCurrent(record.room, state)) {
      const [first] = mail.of(record.room).queue;
      if (!first) return;
      try {
        await this.post(record, first);
      } catch (error) {
        const { gone, status } = error as RelayError;
        if (gone) this.rooms.forget(record.room);
        // Status 413: the message is too large. Drop it, or it would block the ones behind it.
        if (gone || status !== 413) return;
      }
      mail.remove(record.room, first);
    }
  }

  async post(record: PhoneRecord, { id, c, notice, push }: Outgoing): Promise<void> {
    await this.rooms.ask(record, 'send', { msgs: [{ id, c }], notice, push });
  }
}

export function envelope(
  { key, room }: PhoneRecord & { key: string },
  message: object,
  notice?: PhoneNotice & { file?: string },
): Outgoing {
  const id = randomBytes(9).toString('base64url');
  return {
    id,
    c: seal(key, room, 'pc>phone', { ...message, i: id, at: Date.now() }),
    notice: notice && seal(key, room, 'notice', notice),
  };
}
