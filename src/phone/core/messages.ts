import type { Size } from '../../models/core/model.js';

/** One Inbox item as phones see it: short in the office's snapshot, longer when asked for. */
export interface PhoneItem {
  uid: string;
  id: string;
  agent: string;
  by?: 'you';
  task: string;
  rsNote?: string;
  sources?: { title: string; domain: string; url: string }[];
  /** Short items only say how many sources there are. */
  srcs?: number;
  text: string;
  /**
   * How many characters of `text` go out to a customer; missing when all do. What follows is said to the owner alone: the
   * phone shows it apart, and copies and shares without it.
   */
  work?: number;
  /** The whole text is there. */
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
  /** What this office can do for a phone. */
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

/** A file that waits on the relay, in sealed pieces. */
export interface FileMessage {
  t: 'file';
  f: string;
  /** How many pieces. */
  of: number;
  sha: string;
  size: number;
  /** Sealed. */
  bytes: number;
  kind: 'image' | 'video' | 'model';
  mime: string;
  /** The name under which the phone saves it. */
  name: string;
  title: string;
  /** A model's size in millimetres. */
  mm: Size | null;
  tris: number | null;
  /** A JPEG data URL. */
  thumb: string | null;
  src: 'models' | 'studio' | 'motion' | 'workshop';
  uid?: string;
  /** The relay drops it then. */
  exp: number;
}

/** `re` is the id of the message that is answered. */
export type ToPhone =
  | PhoneSnapshot
  | { t: 'new'; item: PhoneItem }
  | { t: 'item'; item: PhoneItem; re: string }
  | { t: 'error'; error: string; re: string }
  /** The notice has the words. */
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

/** Shown by the phone's system. */
export interface PhoneNotice {
  title: string;
  body: string;
  /** The Inbox item it is about. */
  uid?: string;
}
