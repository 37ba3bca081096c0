import type { PhoneNotice } from '../core/messages.js';

/** A message for phones: sealed end to end, queued until the phone fetches it. */
export type Message = { t: string } & Record<string, unknown>;

export interface PhoneBridge {
  /** No room: every paired phone whose code was confirmed. Never fails. */
  send(room: string | null, message: Message, options?: { ifActive?: boolean; notice?: PhoneNotice }): void;
}

let current: PhoneBridge | null = null;

/** Null until the phone link runs. */
export const phones = (): PhoneBridge | null => current;

export function offerPhones(bridge: PhoneBridge | null): void {
  current = bridge;
}
