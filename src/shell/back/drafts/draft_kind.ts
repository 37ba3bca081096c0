import { lstatSync, readdirSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, relative } from 'node:path';
import { realPath } from '../../../base/back/in_dir.js';
import { PLAT } from '../../../base/back/platform.js';
import { DRAFT_MARK, isDraft, isSaved } from '../../../models/core/model.js';

/** An `orphan` is an unfinished import of the owner's own file. */
export type Kind = 'draft' | 'orphan' | 'empty';

export const DATED = /^\d{4}-\d\d-\d\d \d{4} /;
const IMPORTED = /^original\.(?:stl|obj|mtl|3mf|glb|gltf|ply)$/i;

/**
 * The model's own files, and files that operating systems add to every folder. Anything else was made from the model,
 * such as a drawing, and must stay.
 */
const MODEL_FILE = /^(?:model\..+|.+\.blend\d*|\.ds_store|thumbs\.db|desktop\.ini)$/i;
export const isDrafts = (name: string): boolean =>
  name === DRAFT_MARK || MODEL_FILE.test(name) || IMPORTED.test(name);

/**
 * Returns the kind of a model folder that may be deleted, or null for any other folder. Ask again right before each
 * deletion, because an editor or an import may have started to use the folder.
 */
export function kindOf(dir: unknown, modelsDir: string, isOpen: (dir: string) => boolean): Kind | null {
  if (typeof dir !== 'string' || !isAbsolute(dir) || !DATED.test(basename(dir))) return null;
  try {
    if (!lstatSync(dir).isDirectory()) return null;
    if (!samePath(realPath(dirname(dir)), realPath(modelsDir)) || isOpen(dir)) return null;
    const names = readdirSync(dir);
    if (isSaved(names)) return null;
    if (isDraft(names)) return 'draft';
    if (names.length === 0) return 'empty';
    return names.every((name) => IMPORTED.test(name)) ? 'orphan' : null;
  } catch {
    return null;
  }
}

/** When the draft was created, in milliseconds. */
export function markedAt(dir: string): number {
  return lstatSync(join(dir, DRAFT_MARK)).mtimeMs;
}

export function isGone(dir: string): boolean {
  return !lstatSync(dir, { throwIfNoEntry: false });
}

function samePath(a: string, b: string): boolean {
  return PLAT === 'win32' ? a.toLowerCase() === b.toLowerCase() : relative(a, b) === '';
}
