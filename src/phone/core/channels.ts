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

/** A phone that a file didn't get to. */
export interface NotReached {
  room: string;
  name: string;
  error: string;
}

export type PhoneSendResult = Result<{
  name: string;
  title: string;
  bytes: number;
  /** The names of the phones that got it. */
  phones: string[];
  /** Its id on each of them. */
  files: string[];
  failed: NotReached[];
}>;

interface Shown {
  title?: string;
  /** A small JPEG data URL. */
  thumb?: string | null;
}
interface ToOnePhone extends Shown {
  /** The Inbox item it belongs to. */
  uid?: string;
  src?: 'models' | 'studio' | 'motion' | 'workshop';
  /** Without it, every phone gets it. */
  room?: string;
}

/** Send to phone, one at a time. */
export interface PhoneCalls {
  status(): { ok: true; phones: { room: string; name: string }[]; busy: boolean };
  /** A picture, video or model of the Models folder, or a picture of the Pictures folder. */
  send_file(request: ToOnePhone & { path: string }): PhoneSendResult;
  /** A light copy of a saved model. */
  send_model(request: ToOnePhone & { blend: string }): PhoneSendResult;
  /** The model open in the editor, as it is on screen. */
  send_edit(request: Shown & { sid: string; base: number; ops: readonly unknown[] }): PhoneSendResult;
  /** A file that was made of the open model. */
  send_motion(
    request: Shown & { sid: string; sub: 'photos' | 'videos' | 'game'; name: string },
  ): PhoneSendResult;
  stop(): { ok: true; running: boolean };
}

export interface SendProgress {
  text: string;
  /** Of its stage. */
  pct: number | null;
  stage: 'making' | 'sending' | 'sent';
}
export const PHONE_PROGRESS = event<SendProgress>('z48:phone:progress');

/** What a phone said about a file. */
export interface FileReport {
  f: string;
  room: string;
  name: string;
  state: 'on-phone' | 'failed';
  error: string;
}
export const PHONE_FILE = event<FileReport>('z48:phone:file');
