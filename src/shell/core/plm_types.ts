import type { KeyName } from '../../ai/core/providers.js';
import type { Shape } from '../../ai/core/pictures.js';
import type { Failure } from '../../base/core/result.js';

export type KeyStatus = Record<KeyName, boolean>;

export interface LoadedState {
  data: unknown;
  from: 'file' | 'backup' | 'damaged';
}

export interface Prefs {
  trayOnClose: boolean;
  /** Missing until the owner chose; then `startWithWindows` counts. */
  startAtLogin?: boolean;
  startWithWindows?: boolean;
  slicer?: string;
  sync?: boolean;
}

export interface AppInfo {
  version: string;
  packaged: boolean;
  pcName: string;
  store: boolean;
  reportAi: boolean;
}

export interface FeedbackForm {
  kind?: string;
  text: string;
  email?: string;
  [field: string]: unknown;
}

export interface UpdateCheck {
  state: 'latest' | 'downloading' | 'ready' | 'dev' | 'error' | 'store';
  version?: string;
  error?: string;
}

export interface SyncStatus {
  on: boolean;
  host?: string;
  [field: string]: unknown;
}

/** An office of the downloaded Pelmora that the Microsoft Store build can bring over. */
export type ImportOffer = (
  | { offer: false; reason?: string }
  | {
      offer: true;
      /** An office in use here would be replaced. */
      replaces: boolean;
      /** The downloaded Pelmora is open right now. */
      running: boolean;
      found: { business: string; results: number; schedules: number; keys: boolean; photos: number };
    }
) & {
  /** Once, after a start that put an office in place: how many files. */
  imported?: { copied: number; skipped: number; failed: number };
};
export interface ImportProgress {
  done: number;
  total: number;
  bytes: number;
  totalBytes: number;
}

export interface ImageFile {
  name: string;
  mime: string;
  data: string;
}
export interface ImageRequest {
  jobId: string;
  provider: string;
  prompt: string;
  task: string;
  attachments?: ImageFile[];
}
export type ImageAnswer =
  | {
      ok: true;
      images: (Omit<ImageFile, 'name'> & { path: string })[];
      /** What the provider said with the picture. */
      note?: string;
      cost: number;
      model: string;
      shape: Shape;
    }
  /** A picture that was made and then couldn't be saved has its price. */
  | (Failure & { cost?: number });

export interface EngineState {
  state: 'idle' | 'downloading' | 'checking' | 'unpacking' | 'ready' | 'missing' | 'error';
  pct?: number;
  mb?: number;
  total?: number;
  eta?: number;
  size?: number;
  error?: string;
}

/** The files of one model: absolute paths inside the Models folder. */
export interface ModelFiles {
  dir: string;
  blend: string;
  glb: string;
  stl: string | null;
  preview: string | null;
  photo?: string | null;
  obj?: string;
  mini?: string;
}

export interface JobEvent {
  jobId: string;
  type: string;
  text?: string;
  cost?: number;
  usage?: { inTok: number; outTok: number };
  summary?: string;
  preview?: string;
  files?: ModelFiles;
  faces?: number;
  size?: { x: number; y: number; z: number };
  openEdges?: number;
  error?: string;
  stopped?: boolean;
  [field: string]: unknown;
}

export interface Progress {
  jobId?: string;
  [field: string]: unknown;
}
