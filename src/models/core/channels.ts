import { call, event } from '../../base/core/channels.js';
import { fields } from '../../base/core/read.js';
import type { Result } from '../../base/core/result.js';
import type { ModelFiles, ModelFolder, ModelResult, Size } from './model.js';

/** A model that lies in the Models folder. */
export interface FoundModel {
  task: string;
  at: number;
  version: number;
  files: ModelFiles;
}

/** A model's own files. Paths are always some that an earlier answer named. */
export const MODEL_FILES = {
  open: call<(path: string, how?: 'folder' | 'open') => Result>('3d:open'),
  save: call<(path: string) => Result<{ path: string }>>('3d:save'),
  load: call<(path: string) => Result<{ glb: Uint8Array }>>('3d:load'),
  /** A PNG in base64. */
  image: call<(path: string) => Result<{ data: string }>>('3d:image'),
  /** Keeps in their folders what models are called: the Inbox forgets, and the folder's own name has few letters. */
  name: call<(models: { dir: ModelFolder; name: string }[]) => void>('3d:name'),
  /** All models in the Models folder, the newest first. */
  found: call<() => Result<{ models: FoundModel[] }>>('3d:found'),
};

export type ImportedModel = ModelResult & {
  name: string;
  fmt: string;
  simplified: boolean;
  /** The file ends too early, or names points that it doesn't have. */
  broken: boolean;
};
export type ImportUnit = 'mm' | 'cm' | 'inch' | 'm' | 'fit';

/** The file can't be opened before the owner has answered. */
export interface ImportQuestion {
  ask: true;
  token: string;
  name: string;
  fmt: string;
  faces: number;
  /** The model is heavy: simplify it? */
  simplify: boolean;
  /** The size is doubtful: the model's size by each unit, the likely one, and the size without a choice. */
  units: { choices: { id: ImportUnit; size: Size }[]; def: ImportUnit; now: Size } | null;
}

/** The owner's own 3D files. */
export const IMPORTS = {
  importFile: call<
    (options?: { from?: 'downloads' }) => Result<(ImportedModel & { ask?: undefined }) | ImportQuestion>
  >('models:import', (options) => (fields(options).from === 'downloads' ? [{ from: 'downloads' }] : [])),
  importFinish:
    call<(token: string, answer: { unit?: ImportUnit; simplify?: boolean }) => Result<ImportedModel>>(
      'models:import-finish',
    ),
  importCancel: call<(token?: string) => Result<{ running: boolean }>>('models:import-cancel'),
  onImport: event<{ text: string }>('models:import-progress'),
};

/** Photos for Library designs: a copy of the picked one is kept. */
export const LIBRARY = {
  pickPhoto: call<() => Result<{ path: string; name: string }>>('library:pick-photo'),
};
