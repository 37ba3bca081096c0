import type { KeyName } from '../../ai/core/providers.js';
import { call, event, sync } from '../../base/core/channels.js';
import type { Failure, Fields, Result } from '../../base/core/result.js';
import type { ArchiveItem } from '../../office/core/archive.js';
import type { Here } from '../../sync/core/portable.js';

export type KeyStatus = Record<KeyName, boolean>;

export interface KeyTest {
  /** For Gemini: the model that answered, the model that it replaced, and why. */
  model?: string | null;
  from?: string | null;
  why?: string;
  /** The key is good, but no model answers right now. `note` explains it. */
  keyOnly?: boolean;
  note?: string;
  /** The owner's remaining credits, if the service has credits. */
  balance?: number;
}

export const KEYS = {
  status: call<() => KeyStatus>('keys:status'),
  /** Why the saved keys can't be read, in words for the owner; '' if they can. */
  trouble: call<() => string>('keys:trouble'),
  set: call<(name: string, key: string) => true | Result>('keys:set'),
  test: call<(name: string, key?: string, model?: string) => Result<KeyTest>>('keys:test'),
  forgetAll: call<() => Result>('keys:forget-all'),
};

export interface LoadedState {
  data: unknown;
  /** Where the paths in `data` lead on this computer. */
  here?: Here;
  from: 'file' | 'backup' | 'damaged';
}

export interface UnderWay {
  tasks: readonly { uid: string }[];
  bills: readonly { uid: string }[];
}

export const STATE = {
  load: sync<() => LoadedState | null>('state:load'),
  /** A large office is sent in pieces. */
  save: call<(text: string | readonly string[]) => Result>('state:save'),
  saveNow: sync<(text: string) => boolean>('state:save-now'),
  /** The system is shutting down, so the page has to save now. */
  onLastSave: event<void>('state:last-save'),
  /** Lists the owner's data that another office would be merged with, in the owner's words. */
  held: call<() => string[]>('state:held'),
  /** Lists the owner's data that couldn't be read, in the owner's words. Each file is reported only once. */
  damaged: call<() => string[]>('state:damaged'),
  archive: call<(items: ArchiveItem[]) => Result<{ dir: string }>>('state:archive'),
  openArchive: call<() => true>('state:archive-open'),
  /**
   * The running work and what it may cost. If Pelmora ends before it is done, the next start tells the owner what was
   * lost.
   */
  underWay: call<() => Fields>('state:under-way'),
  noteUnderWay: call<(now: UnderWay) => boolean>('state:note-under-way'),
};

export const BACKUPS = {
  backup: call<(text: string) => Result<{ path: string }>>('app:backup'),
  /** Lets the owner pick a backup. `lost` lists what the owner would lose by restoring it. */
  restore: call<() => Result<{ at?: number | string; lost: string[] }>>('app:restore'),
  /** Replaces the office on the disk with the picked backup. The page has to be loaded again afterwards. */
  putBack: call<() => Result>('app:put-back'),
  save: call<(name: string, text: string) => boolean | Result>('app:save'),
};

export interface Prefs {
  trayOnClose: boolean;
  /** Missing until the owner has made a choice. Until then, `startWithWindows` counts. */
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
  /** Whether the text may be shown on the website. */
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

/** Feedback and usage counts for the maker, the system's notifications, and the report for support. */
export const SERVICES = {
  feedback: call<(form: FeedbackForm) => Result>('app:feedback'),
  track: call<(name: string) => boolean>('app:track'),
  notify: call<(title: string, body: string) => boolean>('app:notify'),
  report: call<(extra: object) => Result<{ path: string }>>('app:report'),
};
