import { call, event } from '../../base/core/channels.js';
import type { Result } from '../../base/core/result.js';
import type { FromPhone, PhoneNotice, ToPhone } from './messages.js';

export interface PhoneListEntry {
  room: string;
  name: string;
  created: number;
  /** When the phone scanned the code; 0 until then. */
  claimed: number;
  pending: boolean;
  /** The phone has scanned the code, but the owner hasn't confirmed the four digits yet. */
  held: boolean;
  /** Four digits. */
  code: string;
  peerSeen: number;
  /** Pelmora is open on the phone now. */
  active: boolean;
}

export const PHONE = {
  list: call<() => PhoneListEntry[]>('phone:list'),
  /** Called when the page can take messages. */
  ready: call<() => true>('phone:ready'),
  pair: call<() => Result<{ room: string; url: string; qr: string; minutes: number }>>('phone:pair'),
  unpair: call<(room: string) => Result>('phone:unpair'),
  rename: call<(room: string, name: string) => PhoneListEntry[]>('phone:rename'),
  confirm: call<(room: string) => Result>('phone:pair-confirm'),
  cancel: call<(room: string) => Result>('phone:pair-cancel'),
  /** Sends to one phone, or to all if `room` is null. Returns false if the message is invalid or too long. */
  send: call<
    (room: string | null, message: ToPhone, options?: { ifActive?: boolean; notice?: PhoneNotice }) => boolean
  >('phone:send'),
  onMessage: event<{ room: string; msg: FromPhone }>('phone:msg'),
  onStatus: event<PhoneListEntry[]>('phone:status'),
};

export interface NotReached {
  room: string;
  name: string;
  error: string;
}

export type PhoneSendResult = Result<{
  name: string;
  title: string;
  bytes: number;
  /** The names of the phones that the file was sent to. */
  phones: string[];
  /** The file's ids: one for each phone, in the order of `phones`. */
  files: string[];
  failed: NotReached[];
}>;

interface Shown {
  title?: string;
  /** A small JPEG data URL. */
  thumb?: string | null;
}
interface ToOnePhone extends Shown {
  /** The Inbox item that the file belongs to. */
  uid?: string;
  src?: 'models' | 'studio' | 'motion' | 'workshop';
  /** The phone to send to. If missing, every phone gets the file. */
  room?: string;
}

/** Send to phone. Only one send runs at a time. */
export interface PhoneCalls {
  status(): { ok: true; phones: { room: string; name: string }[]; busy: boolean };
  /** Sends a picture, video or model from the Models folder, or a picture from the Pictures folder. */
  send_file(request: ToOnePhone & { path: string }): PhoneSendResult;
  /** Sends a light copy of a saved model. */
  send_model(request: ToOnePhone & { blend: string }): PhoneSendResult;
  /** Sends the model that is open in the editor, as it is on screen. */
  send_edit(request: Shown & { sid: string; base: number; ops: readonly unknown[] }): PhoneSendResult;
  /** Sends a photo, video or game file that was made from the open model. */
  send_motion(
    request: Shown & { sid: string; sub: 'photos' | 'videos' | 'game'; name: string },
  ): PhoneSendResult;
  stop(): { ok: true; running: boolean };
}

export interface SendProgress {
  text: string;
  /** Progress within the stage, 0 to 100. Null if unknown. */
  pct: number | null;
  stage: 'making' | 'sending' | 'sent';
}
export const PHONE_PROGRESS = event<SendProgress>('z48:phone:progress');

/** A phone's report on a file that it was sent. */
export interface FileReport {
  f: string;
  room: string;
  name: string;
  state: 'on-phone' | 'failed';
  error: string;
}
export const PHONE_FILE = event<FileReport>('z48:phone:file');
