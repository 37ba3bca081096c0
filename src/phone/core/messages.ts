import type { Size } from '../../models/core/model.js';

/**
 * An Inbox item as phones get it: shortened in the snapshot of the office, and longer when it is opened on the phone.
 */
export interface PhoneItem {
  uid: string;
  id: string;
  agent: string;
  by?: 'you';
  task: string;
  rsNote?: string;
  sources?: { title: string; domain: string; url: string }[];
  /** How many sources there are. Shortened items have this instead of `sources`. */
  srcs?: number;
  text: string;
  /**
   * How many characters of `text` are for the customer. Missing if all of them are. The rest is for the owner only:
   * the phone shows it separately, and leaves it out when copying or sharing.
   */
  work?: number;
  /** False if `text` is shortened. */
  full: boolean;
  at: number;
  status: string;
  error: boolean;
  kind: string;
  cost: number;
  files: number;
  thumb: string | null;
  model: { size: Size | null; faces: number; stl: boolean; openEdges: number } | null;
}

export interface PhoneSnapshot {
  t: 'state';
  /** The features that this version of Pelmora has for phones. */
  caps: string[];
  biz: string;
  boss: 'man' | 'woman';
  spend: { cost: number; budget: number };
  agents: {
    id: string;
    name: string;
    role: string;
    instr: string;
    t3d: boolean;
    web: boolean;
    state: 'building' | 'working' | 'delivering' | 'returning' | 'done' | 'idle';
    label: string;
    task: string;
    queue: number;
  }[];
  inbox: PhoneItem[];
}

/** Announces a file that is waiting on the relay in encrypted chunks. */
export interface FileMessage {
  t: 'file';
  f: string;
  /** The number of chunks. */
  of: number;
  sha: string;
  size: number;
  /** Size of all encrypted chunks. `size` is that of the file. */
  bytes: number;
  kind: 'image' | 'video' | 'model';
  mime: string;
  /** The name under which the phone saves it. */
  name: string;
  title: string;
  /** A model's width, depth and height in millimeters. */
  mm: Size | null;
  tris: number | null;
  /** A JPEG data URL. */
  thumb: string | null;
  src: 'models' | 'studio' | 'motion' | 'workshop';
  uid?: string;
  /** When the relay deletes the file. */
  exp: number;
}

/** `re` is the id of the message that is answered. */
export type ToPhone =
  | PhoneSnapshot
  | { t: 'new'; item: PhoneItem }
  | { t: 'item'; item: PhoneItem; re: string }
  | { t: 'error'; error: string; re: string }
  /** The text is in the notice that is sent with this message. */
  | { t: 'alert'; kind: 'stock' }
  | FileMessage
  | { t: 'ack'; ok: true; note: string; re: string }
  | { t: 'ack'; ok: false; error: string; re: string };

export type FromPhone = { i: string; at?: number } & (
  | { t: 'hello' }
  | { t: 'get' | 'want' | 'approve'; uid: string }
  | { t: 'task'; agent: string; task: string }
  | { t: 'redo'; uid: string; feedback: string }
  | { t: 'file-ok' | 'file-err'; f: string; error?: string }
);

/** A notification that the phone's system shows. */
export interface PhoneNotice {
  title: string;
  body: string;
  /** The Inbox item that the notification is about. */
  uid?: string;
}
