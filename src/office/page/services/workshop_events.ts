import { uid } from '../../../base/core/uid.js';
import type { SavedPicture } from '../../../editor/core/channels.js';
import { measuresOf, type Measures, type ModelFiles } from '../../../models/core/model.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { thumbOf } from '../runner/thumb.js';
import { trimInbox } from '../runner/trim.js';
import { S, save } from '../state/office.js';
import { atWork } from '../state/under_way.js';
import { DRAFTS } from './drafts.js';

interface SavedModel extends Partial<Measures> {
  /** The project file that the editor had opened. */
  oldBlend: string;
  files: ModelFiles;
  version: number;
  preview?: string;
  /** The name that a new model got with its first save. */
  task?: string;
}

declare global {
  /** Events that the 3D Workshop sends to the office. */
  interface WindowEventMap {
    'plm-split-ai': CustomEvent<{ blend: string }>;
    'plm-model-saved': CustomEvent<SavedModel>;
  }
}

/**
 * Longest wait for a model's picture, in milliseconds. Normally it takes seconds. But if the picture arrived
 * before modelSaved() began to wait for it, only this limit ends the wait.
 */
const PICTURE_LIMIT = 130_000;

const SPLIT =
  'Split this model into separate printable pieces where it would naturally come apart (for a figure: head, body, arms, base; for an object: the parts that would be printed separately). Keep the overall shape and size exactly the same. Make each piece its own object named Piece 1, Piece 2 and so on. Where two pieces meet, give one piece 2 or 3 pegs and the other matching holes 0.4 mm wider, so they line up when glued. Give every piece a flat side so it prints without much support.';

async function splitModel(blend: string): Promise<void> {
  const item = S.inbox.find((other) => other.kind === '3d' && other.model?.blend === blend);
  if (!item) return office.note("That model isn't in your inbox anymore, so it can't be sent back.", true);
  const sent = await office.sendBack(item, SPLIT, true, { pieces: true });
  if (!sent.ok) office.note(sent.error ?? '', true);
}

/** After a save in the 3D Workshop: a draft joins the Inbox, and every item of that model gets the new version. */
async function modelSaved(saved: SavedModel): Promise<void> {
  const { oldBlend, files, version, preview, task } = saved;
  const thumb = preview ? await thumbOf(preview) : null;
  const drafts = [...DRAFTS.values()].filter((draft) => draft.model?.blend === oldBlend);
  for (const draft of drafts) {
    DRAFTS.delete(draft.uid);
    delete draft.draft;
    if (task) draft.task = task;
    draft.at = Date.now();
    S.inbox = [draft, ...S.inbox];
  }
  const same = S.inbox.filter((item) => item.kind === '3d' && item.model?.blend === oldBlend);
  if (!same.length) return;
  for (const item of same) {
    // The text describes the first version, with its size and print advice, so it is marked as such.
    if (item.text && !item.version) item.text = `As it was first made: ${item.text}`;
    item.model = { ...files, ...measuresOf(saved) };
    item.version = version;
    if (thumb) item.thumb = thumb;
  }
  if (drafts.length) void trimInbox();
  save();
  changed('inbox', 'active');
  if (!preview) awaitPicture(files.blend, same[0]!.task);
}

/**
 * Models that wait for a new picture: project file to the function that ends the wait. If the page closed
 * earlier, the model would keep the picture of its last version.
 */
const waitingForPicture = new Map<string, () => void>();

function awaitPicture(blend: string, task: string): void {
  const end = atWork({
    id: uid(),
    by: '3D Workshop',
    state: 'Finishing',
    task: () => `Picture of “${task}”`,
  });
  const late = setTimeout(() => hasPicture(blend), PICTURE_LIMIT);
  waitingForPicture.set(blend, () => {
    clearTimeout(late);
    end();
  });
}

function hasPicture(blend: string): void {
  waitingForPicture.get(blend)?.();
  waitingForPicture.delete(blend);
}

/** Puts a finished picture on the items of the version that it shows. */
async function pictureReady({ blend, file, png }: SavedPicture): Promise<void> {
  const thumb = await thumbOf(png);
  const same = [...S.inbox, ...DRAFTS.values()].filter((item) => item.model?.blend === blend);
  for (const item of same) {
    item.model!.preview = file;
    if (thumb) item.thumb = thumb;
  }
  if (same.length) {
    save();
    changed('inbox');
  }
  hasPicture(blend);
}

plm.t3d.onEditPicture((picture) => void pictureReady(picture));
plm.t3d.onNoPicture(({ blend }) => hasPicture(blend));
window.addEventListener('plm-split-ai', (event) => void splitModel(event.detail.blend));
window.addEventListener('plm-model-saved', (event) => void modelSaved(event.detail));
