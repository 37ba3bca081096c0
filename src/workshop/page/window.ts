import { sysText } from '../../base/core/system_words.js';
import { attempt } from '../../base/page/attempt.js';
import type { Failure, Result } from '../../base/core/result.js';
import { fieldInUse } from '../../base/page/typed.js';
import { engineText } from '../../engine/core/engine_text.js';
import { measuresOf } from '../../models/core/model.js';
import type { UnsavedModel } from '../../editor/core/channels.js';
import { PLACES } from '../core/places.js';
import { readGlb } from '../core/glb.js';
import { FRONT, viewOf } from '../core/place.js';
import { modelName, uncut } from './actions.js';
import { Editing } from './editing.js';
import type { Build } from './frame/build.js';
import { drawWindow } from './frame/layout.js';
import { watchKeys } from './keys.js';
import { leaveMode, mode } from './modes/modes.js';
import { newEmpty, openOwn, wait, whenMade } from './new_models.js';
import { PANELS } from './panels.js';
import { ownPrinter } from './print/preset.js';
import {
  losing,
  closePanel,
  dropWaiting,
  hasLibrary,
  LIBRARY,
  openPanel,
  redraw,
  redrawNow,
  say,
  told,
  whenRedrawn,
  workshop,
  type Shown,
} from './state.js';
import { followFolds } from './side/in_sight.js';
import { comeBack, forget, keepNow, keepSoon } from './unsaved.js';
import { Hand } from './view/hand.js';
import { KeyPointer } from './view/key_pointer.js';
import { canShow, stage } from './view/view.js';

export { openOwn };

const root = document.getElementById(PLACES.window)!;
workshop.panels = PANELS;
followFolds(root);
const has3d = canShow();
if (has3d) {
  const handy = () =>
    workshop.editing && !workshop.editing.busy ? (workshop.picking ?? workshop.panel?.hand ?? mode()) : {};
  watchKeys(root, new Hand(stage(), handy), new KeyPointer(stage(), handy), { save });
  // The plate in view is that of the owner's printer.
  whenRedrawn(() => stage().bed(ownPrinter().bed));
}
whenRedrawn(() => drawWindow(root, { hide, models, watch, edit, save, close: leaving }));
/** A new model, by its id: the editor brings it itself, no need to load it twice. */
let straightToEdit: string | null = null;
async function openToEdit(uid: string): Promise<Result> {
  straightToEdit = uid;
  const shown = await PLM_MODELS.open(uid).finally(() => (straightToEdit = null));
  return shown.ok ? edit() : shown;
}
whenMade({
  open: openToEdit,
  leave: () => leaving(),
});
plm.t3d.onEditProgress(({ sid, text }) => {
  if (workshop.editing?.sid === sid) workshop.editing.progress(text);
});
/** The first time, whatever needs the engine waits for its set-up. */
plm.t3d.onEngine((state) => {
  if (workshop.waiting)
    workshop.waiting.text = state.state === 'ready' ? 'Starting the 3D engine…' : engineText(state);
  redraw();
});
plm.models.onImport(({ text }) => {
  if (workshop.waiting) workshop.waiting.text = text;
  redraw();
});
window.addEventListener('beforeunload', (event) => {
  if (losing()) event.preventDefault();
});

/** A view that nobody has looked at for so long gives its memory back. */
const REST_AFTER = 3 * 60_000;
let resting = 0;

function show(): void {
  clearTimeout(resting);
  if (has3d) stage().wake();
  root.hidden = false;
  redrawNow();
}

export function open(): void {
  show();
  if (!workshop.editing && !workshop.item && workshop.build?.end !== null) workshop.screen = 'models';
  redraw();
}

export function openLibrary(): void {
  show();
  if (!hasLibrary()) models();
  else if (workshop.panel?.id !== LIBRARY) openPanel(LIBRARY);
}

/** The owner's last wish where to go wins over what is still on its way; answers whether this one still is the last. */
let wishes = 0;
function wish(): () => boolean {
  const mine = ++wishes;
  dropWaiting();
  return () => mine === wishes;
}

export function watch(build: Build): void {
  const last = wish();
  show();
  void leaving().then((left) => {
    if (!left || !last()) return;
    Object.assign(workshop, { screen: 'build', build, item: null, parts: [], news: null, spin: true });
    redrawNow();
    if (has3d) stage().fit(undefined, FRONT, false);
  });
}

/**
 * A build that has just begun is shown, but not for the price of unsaved work, and not over what the owner writes: the
 * office and the top bar lead there.
 */
export function watchNew(build: Build): void {
  if (!losing() && !fieldInUse()?.value) watch(build);
}

function hide(): void {
  root.hidden = true;
  if (!has3d) return;
  stage().spinning = false;
  clearTimeout(resting);
  resting = window.setTimeout(() => stage().rest(), REST_AFTER);
}

function models(): void {
  const last = wish();
  void leaving().then((left) => {
    if (!left || !last()) return;
    if (workshop.panel) closePanel();
    workshop.screen = 'models';
    say();
  });
}

/** Shows a finished model. */
export async function view(item: Shown): Promise<Result> {
  if (!item.model?.glb) return { ok: false, error: "That model's file is missing." };
  if (!has3d)
    return { ok: false, error: sysText`This PC can't show 3D. Update its graphics driver and try again.` };
  // One that was just made may be ready only when the owner is back in the office.
  if (straightToEdit !== item.uid) show();
  return bring(item);
}

async function bring(item: Shown): Promise<Result> {
  if (workshop.editing && workshop.item?.uid === item.uid) return { ok: true };
  const last = wish();
  if (!(await leaving()) || !last()) return { ok: true };
  if (straightToEdit === item.uid) workshop.parts = [];
  else {
    const answer = await wait(
      'Opening the model…',
      attempt(plm.t3d.load(item.model!.glb), "That model couldn't be opened. Try again."),
    );
    if (!last()) return { ok: true };
    if (!answer.ok) return answer;
    try {
      workshop.parts = readGlb(answer.glb);
    } catch {
      return { ok: false, error: "That model file can't be read." };
    }
  }
  Object.assign(workshop, { screen: 'view', item, build: null, panel: null, spin: true });
  say();
  redrawNow();
  // The card that was pressed is gone.
  if (root.contains(document.activeElement))
    document.getElementById(PLACES.edit)?.focus({ preventScroll: true });
  stage().fit(undefined, viewOf(stage().box()), false);
  return { ok: true };
}

async function edit(): Promise<Result> {
  const { item } = workshop;
  if (!item?.model || workshop.editing || workshop.waiting) return { ok: workshop.editing !== null };
  const { blend } = item.model;
  let stopped = false;
  const before = wishes;
  const answer = await wait('Opening the editor…', Editing.open(blend, changed, workshop.parts), () => {
    stopped = true;
    return plm.t3d.editCancel(blend);
  });
  if (!answer.ok || stopped) {
    // It may have been open a moment before.
    const closed = answer.ok && answer.editing.close();
    if (stopped && item.draft) dropDraft(item, closed);
    const failed = stopped ? { ok: false as const, stopped } : answer;
    // Something else is in view by now.
    if (before !== wishes) return failed;
    if (stopped && item.draft) noModel();
    else {
      if (!workshop.parts.length) await bring(item);
      if (stopped) say();
      else told(answer);
    }
    return failed;
  }
  Object.assign(workshop, { editing: answer.editing, screen: 'edit', mode: 'object', spin: false });
  // With one part there is nothing to ask.
  if (answer.editing.parts.length === 1) answer.editing.choose([answer.editing.parts[0].id]);
  redrawNow();
  // The columns beside the view have come.
  stage().fit(undefined, viewOf(stage().box()), false);
  return { ok: true };
}

function changed(edited?: boolean, failed?: Failure): void {
  if (failed) told(failed);
  if (!edited) return redraw();
  say();
  keepSoon(openNow);
}

function openNow(): Parameters<typeof keepNow>[0] {
  const { editing, item } = workshop;
  if (!editing || !item) return null;
  const { snap, ops } = editing.now;
  return [editing.sid, snap, ops, { task: modelName(), uid: item.draft ? '' : item.uid }];
}

/** Opens a model with the changes that Pelmora couldn't save. One that is gone, or never was saved, begins as a new one. */
export async function goOn({ id, uid, task }: UnsavedModel): Promise<void> {
  show();
  if (!(await leaving())) return;
  const saved = workshop.office.S.inbox.some((item) => item.uid === uid);
  const opened = saved ? await openToEdit(uid) : null;
  if (!workshop.editing && !(opened && 'stopped' in opened)) await newEmpty(task);
  const { editing } = workshop;
  if (!editing) return;
  const back = await editing.comeBack((sid) => comeBack(sid, id));
  if (!told(back)) return;
  // Never without either.
  const kept = await keepNow(openNow());
  if (kept?.ok) await forget(id);
  stage().fit(undefined, viewOf(stage().box()), false);
  say('Here it is, as you left it. Save it to keep it.');
}

async function save(): Promise<void> {
  const { editing, item } = workshop;
  if (!editing || !item) return;
  if (editing.locked) {
    say('Saving as soon as this step is done…');
    // Pressed twice, or closed by then.
    while (editing.locked) if (!(await editing.idle())) return;
  }
  if (!editing.parts.length) return say('There is nothing to save yet.', true);
  say();
  await workshop.keepTrial?.();
  const holes = uncut();
  const answer = await editing.save();
  if (!answer.ok) return void told(answer);
  const { files, version, preview, glb } = answer;
  const measures = measuresOf(answer);
  const task = modelName();
  const detail = {
    task,
    oldBlend: editing.path,
    files,
    ...measures,
    version,
    preview: preview ?? undefined,
  };
  window.dispatchEvent(new CustomEvent('plm-model-saved', { detail }));
  ended();
  workshop.item = { ...item, task, draft: undefined, version, model: { ...files, ...measures } };
  workshop.parts = readGlb(glb);
  say(`Saved as version ${version}. ${holes}`.trim());
}

function ended(): void {
  workshop.picking?.stop();
  leaveMode();
  if (workshop.panel) closePanel();
  Object.assign(workshop, {
    editing: null,
    asking: null,
    screen: 'view',
    trial: null,
    keepTrial: null,
    moving: null,
  });
}

/** Before something else takes the Workshop: false when the owner would rather go on editing. */
async function leaving(): Promise<boolean> {
  const { editing, item } = workshop;
  if (!editing) {
    if (workshop.panel?.side) closePanel();
    return true;
  }
  if (editing.locked) {
    say('Wait until this step is done, or stop it.');
    return false;
  }
  if (losing()) {
    workshop.asking?.(false);
    const discard = await new Promise<boolean>((answer) => {
      workshop.asking = (yes) => {
        workshop.asking = null;
        answer(yes);
      };
      redraw();
    });
    redraw();
    if (!discard) return false;
  }
  const first = editing.opened.map(({ record, ...part }) => ({ ...part, name: record.name }));
  ended();
  const closed = editing.close();
  if (item?.draft) {
    dropDraft(item, closed);
    noModel();
  } else workshop.parts = first;
  say();
  redrawNow();
  stage().fit(undefined, undefined, false);
  return true;
}

/** A new model that was never saved. Its folder can go once the editor has let go of it. */
function dropDraft({ uid }: Shown, closed: unknown): void {
  void Promise.resolve(closed).then(() => PLM_MODELS.dropDraft(uid));
}

function noModel(): void {
  Object.assign(workshop, { item: null, parts: [], screen: 'models' });
  say();
}
