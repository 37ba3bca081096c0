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
  /** For a model that had no name of its own yet. */
  task?: string;
}

declare global {
  /** What the 3D Workshop tells the office. */
  interface WindowEventMap {
    'plm-split-ai': CustomEvent<{ blend: string }>;
    'plm-model-saved': CustomEvent<SavedModel>;
  }
}

/** It takes seconds; one that was ready before its model was told of isn't waited for any longer. */
const PICTURE_LIMIT = 130_000;

const SPLIT =
  'Split this model into separate printable pieces where it would naturally come apart (for a figure: head, body, arms, base; for an object: the parts that would be printed separately). Keep the overall shape and size exactly the same. Make each piece its own object named Piece 1, Piece 2 and so on. Where two pieces meet, give one piece 2 or 3 pegs and the other matching holes 0.4 mm wider, so they line up when glued. Give every piece a flat side so it prints without much support.';

async function splitModel(blend: string): Promise<void> {
  const item = S.inbox.find((other) => other.kind === '3d' && other.model?.blend === blend);
  if (!item) return office.note("That model isn't in your inbox anymore, so it can't be sent back.", true);
  const sent = await office.sendBack(item, SPLIT, true, { pieces: true });
  if (!sent.ok) office.note(sent.error ?? '', true);
}

/** A draft joins the Inbox with its first save; every entry of that model moves on to the new version. */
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
    // Its maker's words, with their size and print advice, are about the model as it came.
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

/** Pictures on their way, by the project file they are of: without its own, a model would keep showing its last version. */
const awaited = new Map<string, () => void>();

function awaitPicture(blend: string, task: string): void {
  const end = atWork({
    id: uid(),
    by: '3D Workshop',
    state: 'Finishing',
    task: () => `Picture of “${task}”`,
  });
  const late = setTimeout(() => hasPicture(blend), PICTURE_LIMIT);
  awaited.set(blend, () => {
    clearTimeout(late);
    end();
  });
}

function hasPicture(blend: string): void {
  awaited.get(blend)?.();
  awaited.delete(blend);
}

/** The picture follows the version that it shows. */
async function pictured({ blend, file, png }: SavedPicture): Promise<void> {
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

plm.t3d.onEditPicture((picture) => void pictured(picture));
plm.t3d.onNoPicture(({ blend }) => hasPicture(blend));
window.addEventListener('plm-split-ai', (event) => void splitModel(event.detail.blend));
window.addEventListener('plm-model-saved', (event) => void modelSaved(event.detail));
