import type { KeyName } from '../../ai/core/providers.js';
import { call, event, sync } from '../../base/core/channels.js';
import type { Failure, Fields, Result } from '../../base/core/result.js';
import type { ArchiveItem } from '../../office/core/archive.js';
import type { Here } from '../../sync/core/portable.js';

export type KeyStatus = Record<KeyName, boolean>;

/** What a key test found out beside the key being good. */
export interface KeyTest {
  /** Gemini: the model that answered, in place of which, and why. */
  model?: string | null;
  from?: string | null;
  why?: string;
  /** The key is good, but no model answers right now; `note` says so. */
  keyOnly?: boolean;
  note?: string;
  /** What is left of the owner's credits, where the service has them. */
  balance?: number;
}

export const KEYS = {
  status: call<() => KeyStatus>('keys:status'),
  /** Why the saved keys can't be read, in the owner's words; empty when they can. */
  trouble: call<() => string>('keys:trouble'),
  set: call<(name: string, key: string) => true | Result>('keys:set'),
  test: call<(name: string, key?: string, model?: string) => Result<KeyTest>>('keys:test'),
  forgetAll: call<() => Result>('keys:forget-all'),
};

export interface LoadedState {
  data: unknown;
  /** Where the paths in it lead. */
  here?: Here;
  from: 'file' | 'backup' | 'damaged';
}

export interface UnderWay {
  tasks: readonly { uid: string }[];
  bills: readonly { uid: string }[];
}

export const STATE = {
  load: sync<() => LoadedState | null>('state:load'),
  /** A large office comes in pieces. */
  save: call<(text: string | readonly string[]) => Result>('state:save'),
  saveNow: sync<(text: string) => boolean>('state:save-now'),
  /** The system ends: what isn't saved yet has to be now. */
  onLastSave: event<void>('state:last-save'),
  /** What of the owner's another office would be put together with, in their words. */
  held: call<() => string[]>('state:held'),
  /** What of the owner's couldn't be read, in their words. Told once. */
  damaged: call<() => string[]>('state:damaged'),
  archive: call<(items: ArchiveItem[]) => Result<{ dir: string }>>('state:archive'),
  openArchive: call<() => true>('state:archive-open'),
  /** Work under way and what it may cost: the next start tells of what the end of this one took with it. */
  underWay: call<() => Fields>('state:under-way'),
  noteUnderWay: call<(now: UnderWay) => boolean>('state:note-under-way'),
};

export const BACKUPS = {
  backup: call<(text: string) => Result<{ path: string }>>('app:backup'),
  /** Lets the owner pick a backup. `lost`: what would be gone with the office and the shop book here. */
  restore: call<() => Result<{ at?: number | string; lost: string[] }>>('app:restore'),
  /** Puts the picked backup in place of the office on the disk. The page has to load again. */
  putBack: call<() => Result>('app:put-back'),
  save: call<(name: string, text: string) => boolean | Result>('app:save'),
};

export interface Prefs {
  trayOnClose: boolean;
  /** Missing until the owner chose; then `startWithWindows` counts. */
  startAtLogin?: boolean;
  startWithWindows?: boolean;
  slicer?: string;
  sync?: boolean;
}

export const PREFS = {
  get: call<() => Prefs>('prefs:get'),
  set: call<(prefs: Partial<Prefs>) => Prefs | Failure>('prefs:set'),
};

/** Model folders that were never saved. */
export const DRAFTS = {
  dropDraft: call<(blend: string) => Result>('parts:drop-draft'),
  sweep: call<() => Result<{ removed?: number; left?: number; skipped?: boolean }>>('parts:sweep-drafts'),
};

export interface AppInfo {
  version: string;
  packaged: boolean;
  pcName: string;
  store: boolean;
  reportAi: boolean;
}

export interface FeedbackForm {
  rating: number;
  text: string;
  /** The words may be shown on the website. */
  publish?: boolean;
  name?: string;
  biz?: string;
}

export const APP = {
  info: call<() => AppInfo>('app:info'),
  open: call<(url: string) => void>('app:open'),
  showFile: call<(path: string) => { ok: boolean }>('app:show-file'),
  log: call<(message: string) => true>('app:log'),
  onOpenInbox: event<void>('open-inbox', () => []),
};

/** What goes to the maker, to the system's notices and to support. */
export const SERVICES = {
  feedback: call<(form: FeedbackForm) => Result>('app:feedback'),
  track: call<(name: string) => boolean>('app:track'),
  notify: call<(title: string, body: string) => boolean>('app:notify'),
  report: call<(extra: object) => Result<{ path: string }>>('app:report'),
};
