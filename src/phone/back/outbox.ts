import { randomBytes } from 'node:crypto';
import type { PhoneNotice } from '../core/messages.js';
import type { Message } from './offer.js';
import type { RelayError } from './relay.js';
import { isLive, type Outgoing, type Rooms, type RoomState } from './rooms.js';
import { seal, type PhoneRecord } from './sealing.js';

const LONGEST = 1_400_000;
const MOST_WAITING = 100;
const GATHER_MS = 250;

/** Messages to phones. They wait here until the relay has taken them. */
export class Outbox {
  constructor(private readonly rooms: Rooms) {}

  /** To one phone, or to all whose code was confirmed. Never fails. */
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
      state.queue = [...state.queue, sealed].slice(-MOST_WAITING);
      state.flushTimer ??= setTimeout(() => {
        state.flushTimer = undefined;
        void this.flush(record.room);
      }, GATHER_MS);
    }
  }

  /** Hands over what waits, in its order; whatever the relay didn't take goes on waiting. */
  async flush(room: string): Promise<void> {
    const record = this.rooms.records()?.find((one) => one.room === room);
    if (!record || !isLive(record)) return;
    const state = this.rooms.state(room);
    state.flushing ??= this.empty(record, state).finally(() => (state.flushing = undefined));
    await state.flushing;
  }

  private async empty(record: PhoneRecord, state: RoomState): Promise<void> {
    while (state.queue.length > 0 && this.rooms.holds(record.room, state)) {
      const first = state.queue[0]!;
      try {
        await this.post(record, first);
      } catch (error) {
        const { gone, status } = error as RelayError;
        if (gone) this.rooms.forget(record.room);
        // Too large for the relay: the others needn't wait for it.
        if (gone || status !== 413) return;
      }
      state.queue = state.queue.filter((one) => one !== first);
    }
  }

  async post(record: PhoneRecord, { id, c, notice, push }: Outgoing): Promise<void> {
    await this.rooms.ask(record, 'send', { msgs: [{ id, c }], notice, push });
  }
}

export function envelope(
  { key, room }: PhoneRecord & { key: string },
  message: Message,
  notice?: PhoneNotice & { file?: string },
): Outgoing {
  const id = randomBytes(9).toString('base64url');
  return {
    id,
    c: seal(key, room, 'pc>phone', { ...message, i: id, at: Date.now() }),
    notice: notice && seal(key, room, 'notice', notice),
  };
}
