import { call, event } from '../../base/core/channels.js';
import type { Result } from '../../base/core/result.js';
import type { FromPhone, PhoneNotice, ToPhone } from './messages.js';

/** One phone as the office sees it. */
export interface PhoneListEntry {
  room: string;
  name: string;
  created: number;
  /** 0: the code wasn't scanned yet. */
  claimed: number;
  pending: boolean;
  /** Both codes wait to be compared. */
  held: boolean;
  /** Four digits. */
  code: string;
  peerSeen: number;
  /** Pelmora is open on the phone now. */
  active: boolean;
}

export const PHONE = {
  list: call<() => PhoneListEntry[]>('phone:list'),
  /** The page can take messages now. */
  ready: call<() => true>('phone:ready'),
  pair: call<() => Result<{ room: string; url: string; qr: string; minutes: number }>>('phone:pair'),
  unpair: call<(room: string) => Result>('phone:unpair'),
  rename: call<(room: string, name: string) => PhoneListEntry[]>('phone:rename'),
  confirm: call<(room: string) => Result>('phone:pair-confirm'),
  cancel: call<(room: string) => Result>('phone:pair-cancel'),
  /** No room: every phone. False when it was refused. */
  send: call<
    (room: string | null, message: ToPhone, options?: { ifActive?: boolean; notice?: PhoneNotice }) => boolean
  >('phone:send'),
  onMessage: event<{ room: string; msg: FromPhone }>('phone:msg'),
  onStatus: event<PhoneListEntry[]>('phone:status'),
};
