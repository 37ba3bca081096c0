import { call, event } from '../../base/core/channels.js';
import type { Failure, Result } from '../../base/core/result.js';
import type { ModelResult, Size } from '../../models/core/model.js';
import type { Edit, MeshSelection, ScenePart } from './contract.js';

/** The open model after a step. `snap` is the step's number, which later calls name as their `base`. */
export interface EditSnapshot {
  snap: number;
  /** For the view; lengths are millimetres. */
  glb: Uint8Array;
  parts: ScenePart[];
  size: Size | null;
  faces: number;
  /** The parts to select now. */
  select: string[] | null;
}

/** What the engine says about its work: lines for the owner, and facts by the operation's name for them. */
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

/** What a saved version looks like; it comes some seconds after the version. */
export interface SavedPicture {
  blend: string;
  file: string;
  /** In base64. */
  png: string;
}

export const EDITOR = {
  editOpen: call<(path: string) => Result<EditSnapshot & { sid: string }>>('3d:edit-open'),
  editApply: call<(sid: string, base: number, ops: readonly Edit[]) => Result<EditedModel>>('3d:edit-apply'),
  /** One part's surface; `readMesh` reads it. */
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
  /** Also stops a model that is still opening, named by its path. Not ok: nothing was running. */
  editCancel: call<(sid: string) => { ok: boolean }>('3d:edit-cancel'),
  onEditPicture: event<SavedPicture>('3d:edit-picture'),
  /** None will come. */
  onNoPicture: event<Pick<SavedPicture, 'blend'>>('3d:edit-no-picture'),
  onEditProgress: event<{ sid: string; text: string }>('3d:edit-progress'),
};

/** Changes that were not saved when Pelmora ended by itself. */
export interface UnsavedModel {
  id: string;
  task: string;
  /** Its Inbox item; empty for a model that was never saved. */
  uid: string;
  /** When it was last changed, in milliseconds. */
  at: number;
}

/** What a crash or a power cut would take of the open model is kept beside it, and offered at the next start. */
export interface UnsavedCalls {
  /** The model as it is shown: a step, with changes that the engine doesn't know yet. */
  keep(sid: string, base: number, ops: readonly Edit[], model: Pick<UnsavedModel, 'task' | 'uid'>): Result;
  newest(): Result<{ model: UnsavedModel | null }>;
  /** Makes it one more step of an open model. */
  resume(sid: string, id: string): Result<EditedModel>;
  drop(id: string): Result;
}

/** A slicer on this computer. Its path never reaches the page. */
export interface SlicerView {
  id: string;
  name: string;
  prefers: '3mf' | 'stl';
}

export interface SlicerRequest {
  /** Missing: none is installed, and the print file is kept. */
  slicer?: string;
  title?: string;
  /** The model open in the editor, at step `base` with `ops` still to apply; `only` these parts. */
  sid?: string;
  base?: number;
  ops?: readonly Edit[];
  only?: readonly string[];
  /** Without `sid`: the files of a saved model. */
  files?: readonly string[];
  /** The plate that it is meant for, if not the one of the owner's usual printer. */
  bed?: Size;
}

/** `plates`: how many it takes, if that is more than one. */
export type SlicerAnswer =
  | { ok: true; name: string; file: string; plates?: number }
  /** `none`: no slicer is here; `kept`: the print file now lies with the owner's others. */
  | (Failure & { none?: boolean; kept?: boolean; file?: string; plates?: number });

/** `note`: what its owner has to know of it now. `split`: they want it cut to fit instead. */
export type HandedOver = SlicerAnswer & { note?: string; split?: boolean };

export const SLICER = {
  list: call<(fresh?: boolean) => { list: SlicerView[]; pick: string | null }>('slicer:list'),
  pick: call<(id: string) => Result>('slicer:pick'),
  open: call<(request: SlicerRequest) => SlicerAnswer>('slicer:open'),
  /** Ends the print files that are being made of saved models; an open model's is stopped like its other steps. */
  stop: call<() => void>('slicer:stop'),
};
