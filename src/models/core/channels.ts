import { call, event } from '../../base/core/channels.js';
import { fields } from '../../base/core/read.js';
import type { Result } from '../../base/core/result.js';
import type { ModelFiles, ModelFolder, ModelResult, Size } from './model.js';

/** A model in the Models folder. */
export interface FoundModel {
  task: string;
  at: number;
  version: number;
  files: ModelFiles;
}

/** A model's files. The page only passes paths that it got from earlier calls. */
export const MODEL_FILES = {
  open: call<(path: string, how?: 'folder' | 'open') => Result>('3d:open'),
  save: call<(path: string) => Result<{ path: string }>>('3d:save'),
  load: call<(path: string) => Result<{ glb: Uint8Array }>>('3d:load'),
  /** Returns a PNG in base64. */
  image: call<(path: string) => Result<{ data: string }>>('3d:image'),
  /**
   * Saves the names of models in their folders. The Inbox doesn't keep its items forever, and the folder's own name
   * has only plain letters.
   */
  name: call<(models: { dir: ModelFolder; name: string }[]) => void>('3d:name'),
  /** Returns all models in the Models folder, newest first. */
  found: call<() => Result<{ models: FoundModel[] }>>('3d:found'),
};

export type ImportedModel = ModelResult & {
  name: string;
  fmt: string;
  simplified: boolean;
  /** The file ends too early, or its faces use points that are missing. */
  broken: boolean;
};
export type ImportUnit = 'mm' | 'cm' | 'inch' | 'm' | 'fit';

/** What the owner has to answer before the file can be opened. */
export interface ImportQuestion {
  ask: true;
  token: string;
  name: string;
  fmt: string;
  faces: number;
  /** Ask whether to simplify the model, because it has very many faces. */
  simplify: boolean;
  /**
   * Set if the size is doubtful, so the owner has to pick a unit. Has the model's size in each unit, the most likely
   * unit, and the size as it is now.
   */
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

/** Photos for Library designs. Each picked photo is copied. */
export const LIBRARY = {
  pickPhoto: call<() => Result<{ path: string; name: string }>>('library:pick-photo'),
};
