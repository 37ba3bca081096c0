import { sysText } from '../../base/core/system_words.js';
import { attempt } from '../../base/page/attempt.js';
import type { Failure, Result } from '../../base/core/result.js';
import { fieldInUse } from '../../base/page/typed.js';
import { engineText } from '../../engine/core/engine_text.js';
import { measuresOf } from '../../models/core/model.js';
import type { UnsavedModel } from '../../editor/core/channels.js';
import { PLACES } from '../core/places.js';
import { readGlb } from '../core/glb.js';
import { FRONT, viewOf } from '../core/geometry.js';
import { modelName, uncutHoles } from './actions.js';
import { Editing } from './editing.js';
import type { Build } from './frame/build.js';
import { drawWindow } from './frame/layout.js';
import { watchKeys } from './keys.js';
import { leaveMode, mode } from './modes/modes.js';
import { newEmpty, openOwn, wait, setModelWindow } from './new_models.js';
import { PANELS } from './panels.js';
import { ownPrinter } from './print/preset.js';
import {
  hasUnsavedWork,
  closePanel,
  cancelWaiting,
  hasLibrary,
  LIBRARY,
  openPanel,
  redraw,
  redrawNow,
  say,
  showResult,
  whenRedrawn,
  workshop,
  type ShownModel,
} from './state.js';
import { followFolds } from './side/in_sight.js';
import { resume, forget, keepNow, keepSoon } from './unsaved.js';
import { PointerInput } from './view/pointer_input.js';
import { KeyPointer } from './view/key_pointer.js';
import { canShow, stage } from './view/view.js';

export { openOwn };

const root = document.getElementById(PLACES.window)!;
workshop.panels = PANELS;
followFolds(root);
const has3d = canShow();
if (has3d) {
  const pointerActions = () =>
    workshop.editing && !workshop.editing.busy
      ? (workshop.awaitingClick ?? workshop.panel?.pointer ?? mode())
      : {};
  watchKeys(root, new PointerInput(stage(), pointerActions), new KeyPointer(stage(), pointerActions), {
    save,
  });
  // The build plate in the view has the size of the owner's printer.
  whenRedrawn(() => stage().setPlate(ownPrinter().bed));
}
whenRedrawn(() => drawWindow(root, { hide, models, watch, edit, save, close: closeModel }));
/**
 * Id of the model that is being opened for editing. Its parts come from the editor, so its file needn't be loaded for
 * the view first.
 */
let openingForEdit: string | null = null;
async function openToEdit(uid: string): Promise<Result> {
  openingForEdit = uid;
  const shown = await PLM_MODELS.open(uid).finally(() => (openingForEdit = null));
  return shown.ok ? edit() : shown;
}
setModelWindow({
  open: openToEdit,
  leave: () => closeModel(),
});
plm.t3d.onEditProgress(({ sid, text }) => {
  if (workshop.editing?.sid === sid) workshop.editing.progress(text);
});
/** The 3D engine is set up when it is first needed. The waiting message shows how far that is. */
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
  if (hasUnsavedWork()) event.preventDefault();
});

/** How long the Workshop has to be hidden, in milliseconds, before its 3D view frees its memory. */
const REST_AFTER = 3 * 60_000;
let restTimer = 0;

function show(): void {
  clearTimeout(restTimer);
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

let navigations = 0;
/**
 * Call this before showing something else. It cancels what is still loading, and returns a function that tells whether
 * this is still the last thing that the owner has asked for.
 */
function startNavigation(): () => boolean {
  const thisOne = ++navigations;
  cancelWaiting();
  return () => thisOne === navigations;
}

/** Shows a build that the owner wants to watch. The Library would cover it. */
export function watch(build: Build): void {
  if (workshop.panel?.full) closePanel();
  showBuild(build);
}

function showBuild(build: Build): void {
  const isLatest = startNavigation();
  show();
  void closeModel().then((left) => {
    if (!left || !isLatest()) return;
    Object.assign(workshop, { screen: 'build', build, item: null, parts: [], news: null, spin: true });
    redrawNow();
    if (has3d) stage().fit(undefined, FRONT, false);
  });
}

/**
 * Shows a build that has just started, unless the owner has unsaved changes or is typing, and behind the Library if the
 * owner is looking at that. The office and the top bar also lead to the build.
 */
export function watchNew(build: Build): void {
  if (!hasUnsavedWork() && !fieldInUse()?.value) (root.hidden ? watch : showBuild)(build);
}

function hide(): void {
  root.hidden = true;
  if (!has3d) return;
  stage().spinning = false;
  clearTimeout(restTimer);
  restTimer = window.setTimeout(() => stage().rest(), REST_AFTER);
}

function models(): void {
  const isLatest = startNavigation();
  void closeModel().then((left) => {
    if (!left || !isLatest()) return;
    if (workshop.panel) closePanel();
    workshop.screen = 'models';
    say();
  });
}

export async function view(item: ShownModel): Promise<Result> {
  if (!item.model?.glb) return { ok: false, error: "That model's file is missing." };
  if (!has3d)
    return { ok: false, error: sysText`This PC can't show 3D. Update its graphics driver and try again.` };
  // Doesn't reopen the Workshop for a new model: the owner may have gone back to the office while it was being made.
  if (openingForEdit !== item.uid) show();
  return showModel(item);
}

async function showModel(item: ShownModel): Promise<Result> {
  if (workshop.editing && workshop.item?.uid === item.uid) return { ok: true };
  const isLatest = startNavigation();
  if (!(await closeModel()) || !isLatest()) return { ok: true };
  if (openingForEdit === item.uid) workshop.parts = [];
  else {
    const answer = await wait(
      'Opening the model…',
      attempt(plm.t3d.load(item.model!.glb), "That model couldn't be opened. Try again."),
    );
    if (!isLatest()) return { ok: true };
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
  // The model's card that was clicked is gone, so the focus moves to the "Edit model" button.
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
  const navigation = navigations;
  const answer = await wait('Opening the editor…', Editing.open(blend, changed, workshop.parts), () => {
    stopped = true;
    return plm.t3d.editCancel(blend);
  });
  if (!answer.ok || stopped) {
    // The editor may have opened just before the owner pressed Stop.
    const closed = answer.ok && answer.editing.close();
    if (stopped && item.draft) dropDraft(item, closed);
    const failed = stopped ? { ok: false as const, stopped } : answer;
    // The owner has opened something else meanwhile.
    if (navigation !== navigations) return failed;
    if (stopped && item.draft) noModel();
    else {
      if (!workshop.parts.length) await showModel(item);
      if (stopped) say();
      else showResult(answer);
    }
    return failed;
  }
  Object.assign(workshop, { editing: answer.editing, screen: 'edit', mode: 'object', spin: false });
  // A single part is selected right away.
  if (answer.editing.parts.length === 1) answer.editing.choose([answer.editing.parts[0].id]);
  redrawNow();
  // The editor's columns have made the view smaller.
  stage().fit(undefined, viewOf(stage().box()), false);
  return { ok: true };
}

function changed(edited?: boolean, failed?: Failure): void {
  if (failed) showResult(failed);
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

/**
 * Opens a model with the changes that were recovered after a crash. If the model was deleted or never saved, they
 * become a new model.
 */
export async function restoreUnsaved({ id, uid, task }: UnsavedModel): Promise<void> {
  show();
  if (!(await closeModel())) return;
  const saved = workshop.office.S.inbox.some((item) => item.uid === uid);
  const opened = saved ? await openToEdit(uid) : null;
  if (!workshop.editing && !(opened && 'stopped' in opened)) await newEmpty(task);
  const { editing } = workshop;
  if (!editing) return;
  const back = await editing.restore((sid) => resume(sid, id));
  if (!showResult(back)) return;
  // The old backup is only deleted once there is a new one.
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
    // The model was saved or closed while this waited, for example by a second press.
    while (editing.locked) if (!(await editing.idle())) return;
  }
  if (!editing.parts.length) return say('There is nothing to save yet.', true);
  say();
  await workshop.applyPreview?.();
  const holes = uncutHoles();
  const answer = await editing.save();
  if (!answer.ok) return void showResult(answer);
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
  leaveEditor();
  workshop.item = { ...item, task, draft: undefined, version, model: { ...files, ...measures } };
  workshop.parts = readGlb(glb);
  say(`Saved as version ${version}. ${holes}`.trim());
}

function leaveEditor(): void {
  workshop.awaitingClick?.stop();
  leaveMode();
  if (workshop.panel) closePanel();
  Object.assign(workshop, {
    editing: null,
    answerDiscard: null,
    screen: 'view',
    preview: null,
    applyPreview: null,
    dragged: null,
  });
}

/** Closes the open model before something else is shown. Returns false if the owner prefers to keep editing. */
async function closeModel(): Promise<boolean> {
  const { editing, item } = workshop;
  if (!editing) {
    if (workshop.panel?.side) closePanel();
    return true;
  }
  if (editing.locked) {
    say('Wait until this step is done, or stop it.');
    return false;
  }
  if (hasUnsavedWork()) {
    workshop.answerDiscard?.(false);
    const discard = await new Promise<boolean>((answer) => {
      workshop.answerDiscard = (yes) => {
        workshop.answerDiscard = null;
        answer(yes);
      };
      redraw();
    });
    redraw();
    if (!discard) return false;
  }
  const first = editing.opened.map(({ record, ...part }) => ({ ...part, name: record.name }));
  leaveEditor();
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

/** Deletes a new model that was never saved, once the editor has closed its files. */
function dropDraft({ uid }: ShownModel, closed: unknown): void {
  void Promise.resolve(closed).then(() => PLM_MODELS.dropDraft(uid));
}

function noModel(): void {
  Object.assign(workshop, { item: null, parts: [], screen: 'models' });
  say();
}
