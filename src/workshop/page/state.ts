import type { Matrix4 } from 'three';
import type { OfficeApi } from '../../office/core/context.js';
import type { InboxItem } from '../../office/core/state.js';
import type { UnsavedModel } from '../../editor/core/channels.js';
import { PLACES } from '../core/places.js';
import type { ShownPart } from '../core/glb.js';
import type { Part } from '../core/parts.js';
import type { Surface } from '../core/surface.js';
import type { Build } from './frame/build.js';
import type { Editing } from './editing.js';
import type { Panel } from './panel.js';
import type { PointerActions } from './view/pointer_input.js';

/** Which screen is open: the list of models, one model, the editor, or a running build. */
type Screen = 'models' | 'view' | 'edit' | 'build';
export type ModeName = 'object' | 'edit' | 'sculpt' | 'paint';
/** An Inbox model with the name, role and picture of the agent that made it. */
export type ShownModel = InboxItem & { name: string; role: string; pic: string };

/** The Workshop's state. Call `redraw()` after changing it. */
export const workshop = {
  office: undefined as unknown as OfficeApi,
  screen: 'models' as Screen,
  item: null as ShownModel | null,
  /** The parts in the 3D view while no model is open for editing. */
  parts: [] as readonly ShownPart[],
  editing: null as Editing | null,
  mode: 'object' as ModeName,
  /** All tools on the rail. `panel` is the open one. */
  panels: [] as readonly Panel[],
  panel: null as Panel | null,
  build: null as Build | null,
  spin: true,
  /** What a drag has done to the selected parts so far. The model itself only changes when the drag ends. */
  dragged: null as Matrix4 | null,
  /** A previewed change to one part, such as rounded edges. It isn't part of the model yet. */
  preview: null as { id: string; surface: Surface } | null,
  /**
   * Applies the previewed change. Saving, printing and editing call this first, so that they use the model that the
   * owner sees.
   */
  applyPreview: null as (() => Promise<unknown>) | null,
  /** Parts shown instead of the model for a moment, to preview a figure's poses. */
  posePreview: null as readonly Part[] | null,
  snap: true,
  /** The message in the footer. */
  news: null as { text: string; bad: boolean } | null,
  /** Shown while the owner waits for something other than an edit, such as a new model being made. */
  waiting: null as { text: string; stop?: () => unknown } | null,
  /** Receives the next click on the model, when the owner was asked for a place. `stop` cancels the question. */
  awaitingClick: null as (PointerActions & { stop(): void }) | null,
  /** Changes that were recovered after a crash, until the owner decides about them. `goOn` opens them. */
  unsaved: null as { model: UnsavedModel; goOn: () => unknown } | null,
  /** Answers "Discard your changes?" in the footer. Null while that isn't asked. */
  answerDiscard: null as ((discard: boolean) => void) | null,
};

/** Whether closing the editor now would lose something. */
export const hasUnsavedWork = (): boolean =>
  workshop.editing !== null &&
  (workshop.editing.unsaved > 0 || (workshop.item?.draft === true && workshop.editing.parts.length > 0));

const drawFunctions: (() => void)[] = [];
let redrawTimer = 0;

export function whenRedrawn(draw: () => void): void {
  drawFunctions.push(draw);
}

/** Redraws the page shortly after this call. Many calls in a row cause only one redraw. */
export function redraw(): void {
  // Not requestAnimationFrame: a hidden window gets no frames, but has to be up to date when it is shown again.
  if (!redrawTimer) redrawTimer = window.setTimeout(redrawNow, 0);
}

export function redrawNow(): void {
  clearTimeout(redrawTimer);
  redrawTimer = 0;
  for (const draw of drawFunctions) draw();
}

export function say(text?: string, bad = false): void {
  workshop.news = text ? { text, bad } : null;
  redraw();
}

/** Shows the outcome of a long task in the office, if the owner has left the Workshop meanwhile. */
export function tellOffice(text?: string, bad = false): void {
  if (text && document.getElementById(PLACES.window)?.hidden) workshop.office.note(text, bad);
}

/** Shows an engine step's notes or its error in the footer. Returns whether the step succeeded. */
export function showResult(answer: {
  ok: boolean;
  error?: string;
  stopped?: boolean;
  notes?: string[];
}): boolean {
  if (answer.ok) say(answer.notes?.join(' '));
  else if (answer.error) say(answer.error, !answer.stopped);
  return answer.ok;
}

/** Cancels what the owner is waiting for. */
export function cancelWaiting(): void {
  const { waiting } = workshop;
  workshop.waiting = null;
  void waiting?.stop?.();
}

/** Opens the panel whose button has this id, or closes it if it is already open. */
export function openPanel(id: string): boolean {
  const panel = workshop.panels.find((other) => other.id === id);
  if (!panel) return false;
  // Otherwise a model that is still loading would close this panel when it arrives.
  if (panel.full) cancelWaiting();
  const before = workshop.panel;
  if (before === panel) {
    closePanel();
    return true;
  }
  opener = document.activeElement === document.body ? null : document.activeElement;
  workshop.panel = panel;
  before?.closed?.();
  panel.opened?.();
  redraw();
  return true;
}

/** The element that had the focus when the panel opened. */
let opener: Element | null = null;

export function closePanel(): void {
  const before = workshop.panel;
  const at = document.activeElement;
  workshop.panel = null;
  before?.closed?.();
  redraw();
  // Returns the focus of keyboard users to where it was before the panel opened.
  if (before && at?.matches(':focus-visible'))
    setTimeout(() => {
      if (at.checkVisibility()) return;
      const back = [opener, document.getElementById(before.id)].find((element) => element?.checkVisibility());
      (back as HTMLElement | undefined)?.focus();
    });
}

/** The id of the Library's panel. */
export const LIBRARY = PLACES.libraryOnRail;
export const hasLibrary = () => workshop.panels.some(({ id }) => id === LIBRARY);
