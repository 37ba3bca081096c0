import { call, event } from '../../base/core/channels.js';
import type { Failure, Result } from '../../base/core/result.js';
import type { ModelResult, Size } from '../../models/core/model.js';
import type { SliceNeed } from '../../printer/core/needs.js';
import type { Edit, MeshSelection, ScenePart } from './contract.js';

/*
 * Words of the editor:
 * - session: a model that is open in the editor. It has an engine of its own. `sid` is its id.
 * - step: one piece of work on an open model, such as a change, an export or a save. A session runs one step at a
 *   time.
 * - snapshot: the model after a step that changed it. `base` is the number of the snapshot that a step starts from.
 * - ops: a list of changes to apply to a snapshot. contract.ts lists all kinds.
 * - version: the model as the owner has saved it, such as model_v3.blend. That is its project file.
 * - print file: the 3MF, STL or OBJ that a slicer opens.
 * - thing: an object that stands on the printer's plate by itself. It can have several parts.
 * - loose things: things in one model or part that don't touch each other, so that they can be moved separately.
 */

/** The open model after a step. Later calls refer to it by the number `snap`, as their `base`. */
export interface EditSnapshot {
  snap: number;
  /** The model for display, in millimeters. */
  glb: Uint8Array;
  parts: ScenePart[];
  size: Size | null;
  faces: number;
  /** Ids of the parts to select now. */
  select: string[] | null;
}

/**
 * What the engine reports about a step: `notes` for the owner, and `info` for the page, such as the ids of new pieces
 * after a cut.
 */
export interface EditNotes {
  notes: string[];
  info: Record<string, unknown>;
}

export type EditedModel = EditSnapshot & EditNotes & { msel: MeshSelection | null };
export type SavedVersion = ModelResult & {
  version: number;
  pieces: { dir: string; count: number } | null;
  glb: Uint8Array;
};

/** The picture of a saved version. It arrives some seconds after the version was saved. */
export interface SavedPicture {
  blend: string;
  file: string;
  /** The picture, in base64. */
  png: string;
}

export const EDITOR = {
  editOpen: call<(path: string) => Result<EditSnapshot & { sid: string }>>('3d:edit-open'),
  editApply: call<(sid: string, base: number, ops: readonly Edit[]) => Result<EditedModel>>('3d:edit-apply'),
  /** Returns the surface of one part. `readMesh` parses it. */
  editMesh: call<(sid: string, base: number, id: string) => Result<{ data: Uint8Array }>>('3d:edit-mesh'),
  editSave: call<(sid: string, base: number, ops: readonly Edit[]) => Result<SavedVersion>>('3d:edit-save'),
  editClose: call<(sid: string) => true>('3d:edit-close'),
  editPreview:
    call<
      (
        sid: string,
        base: number,
        ops: readonly Edit[],
        part: string,
      ) => Result<EditNotes & { glb: Uint8Array; faces: number }>
    >('3d:edit-preview'),
  /**
   * Stops the running step. To stop a model that is still opening, pass its path. `ok` is false if nothing was
   * running.
   */
  editCancel: call<(sid: string) => { ok: boolean }>('3d:edit-cancel'),
  onEditPicture: event<SavedPicture>('3d:edit-picture'),
  /** The picture of a saved version couldn't be rendered. */
  onNoPicture: event<Pick<SavedPicture, 'blend'>>('3d:edit-no-picture'),
  onEditProgress: event<{ sid: string; text: string }>('3d:edit-progress'),
};

/** A model with changes that weren't saved when Pelmora crashed. */
export interface UnsavedModel {
  id: string;
  task: string;
  /** The id of its Inbox item. Empty for a model that was never saved. */
  uid: string;
  /** When it was last changed, in milliseconds. */
  at: number;
}

/**
 * Keeps unsaved changes on disk and offers them at the next start, so that a crash or a power cut doesn't lose them.
 */
export interface UnsavedCalls {
  /**
   * Keeps the model as the page shows it: snapshot `base`, plus the changes `ops` that the engine hasn't applied yet.
   */
  keep(sid: string, base: number, ops: readonly Edit[], model: Pick<UnsavedModel, 'task' | 'uid'>): Result;
  newest(): Result<{ model: UnsavedModel | null }>;
  /** Loads the unsaved changes `id` into the open model `sid`, as one more step. */
  resume(sid: string, id: string): Result<EditedModel>;
  drop(id: string): Result;
}

/** A slicer on this computer, as the page knows it. The page never gets its path. */
export interface SlicerView {
  id: string;
  name: string;
  prefers: '3mf' | 'stl';
}

export interface SlicerRequest {
  /** The slicer's id. Left out if none is installed: the print file is then saved in Documents. */
  slicer?: string;
  title?: string;
  /**
   * A model that is open in the editor: snapshot `base`, plus the changes `ops`. `only` are the ids of the parts to
   * print, if not all.
   */
  sid?: string;
  base?: number;
  ops?: readonly Edit[];
  only?: readonly string[];
  /** The files of a saved model. Only used without `sid`. */
  files?: readonly string[];
  /** The size of the plate, if it isn't that of the owner's usual printer. */
  bed?: Size;
}

/**
 * `plates` is how many plates the model takes, if more than one. `needs` says why an open model won't print well as it
 * is.
 */
export type SlicerAnswer =
  | { ok: true; name: string; file: string; plates?: number; needs?: SliceNeed[] }
  /** `none` means that no slicer is installed. `kept` means that the print file was saved in Documents instead. */
  | (Failure & { none?: boolean; kept?: boolean; file?: string; plates?: number; needs?: SliceNeed[] });

/**
 * `note` is what the owner should know before printing. `split` means that the model is too large, and the owner
 * wants it cut to fit.
 */
export type HandedOver = SlicerAnswer & { note?: string; split?: boolean };

export const SLICER = {
  list: call<(fresh?: boolean) => { list: SlicerView[]; pick: string | null }>('slicer:list'),
  pick: call<(id: string) => Result>('slicer:pick'),
  open: call<(request: SlicerRequest) => SlicerAnswer>('slicer:open'),
  /** Stops making print files of saved models. To stop that for an open model, call `editCancel`. */
  stop: call<() => void>('slicer:stop'),
};
