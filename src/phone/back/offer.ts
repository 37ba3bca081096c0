import type { PhoneNotice } from '../core/messages.js';

/** A message for phones. It is encrypted end to end, and waits until the phone fetches it. */
export type Message = { t: string } & Record<string, unknown>;

export interface PhoneBridge {
  /** Sends to one phone, or to all paired phones if `room` is null. Never throws. */
  send(room: string | null, message: Message, options?: { ifActive?: boolean; notice?: PhoneNotice }): void;
}

let current: PhoneBridge | null = null;

/** Null until the phone link has started. */
export const phones = (): PhoneBridge | null => current;

export function offerPhones(bridge: PhoneBridge | null): void {
  current = bridge;
}
