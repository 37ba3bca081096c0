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
import type { Handy } from './view/hand.js';

/** What the Workshop shows: the owner's models, one of them, the editor, or a running build. */
type Screen = 'models' | 'view' | 'edit' | 'build';
export type ModeName = 'object' | 'edit' | 'sculpt' | 'paint';
/** A model of the Inbox with its maker's name, role and picture. */
export type Shown = InboxItem & { name: string; role: string; pic: string };

/** The Workshop's state. After changing it call `redraw()`. */
export const workshop = {
  office: undefined as unknown as OfficeApi,
  screen: 'models' as Screen,
  item: null as Shown | null,
  /** What is in view while nothing is edited. */
  parts: [] as readonly ShownPart[],
  editing: null as Editing | null,
  mode: 'object' as ModeName,
  /** Everything on the rail, and the one that is open. */
  panels: [] as readonly Panel[],
  panel: null as Panel | null,
  build: null as Build | null,
  spin: true,
  /** The chosen parts are being dragged: the change so far. */
  moving: null as Matrix4 | null,
  /** Tried out on one part, not done yet. */
  trial: null as { id: string; surface: Surface } | null,
  /** Makes what is tried out a part of the model. */
  keepTrial: null as (() => Promise<unknown>) | null,
  /** Shown in the model's place for a moment. */
  rehearsal: null as readonly Part[] | null,
  snap: true,
  /** One sentence in the foot. */
  news: null as { text: string; bad: boolean } | null,
  /** Something other than the editor keeps the owner waiting, such as a new model being made. */
  waiting: null as { text: string; stop?: () => unknown } | null,
  /** The next click on the model is an answer to something; `stop` takes the question back. */
  picking: null as (Handy & { stop(): void }) | null,
  /** What Pelmora couldn't save when it ended by itself. */
  unsaved: null as { model: UnsavedModel; goOn: () => unknown } | null,
  /** "Discard your changes?" stands in the foot; the answer goes here. */
  asking: null as ((discard: boolean) => void) | null,
};

/** Whether closing the editor now would lose something. */
export const losing = (): boolean =>
  workshop.editing !== null &&
  (workshop.editing.unsaved > 0 || (workshop.item?.draft === true && workshop.editing.parts.length > 0));

const drawers: (() => void)[] = [];
let frame = 0;

export function whenRedrawn(draw: () => void): void {
  drawers.push(draw);
}

/** Draws everything again with the next picture; calling it often costs nothing. */
export function redraw(): void {
  // Not a frame: a hidden window has none, and what it shows must still be true when it comes back.
  if (!frame) frame = window.setTimeout(redrawNow, 0);
}

export function redrawNow(): void {
  clearTimeout(frame);
  frame = 0;
  for (const draw of drawers) draw();
}

export function say(text?: string, bad = false): void {
  workshop.news = text ? { text, bad } : null;
  redraw();
}

/** What came of long work: whoever has gone back to the office hears it there. */
export function tellOffice(text?: string, bad = false): void {
  if (text && document.getElementById(PLACES.window)?.hidden) workshop.office.note(text, bad);
}

/** Tells what came of an engine step; true when it went well. */
export function told(answer: { ok: boolean; error?: string; stopped?: boolean; notes?: string[] }): boolean {
  if (answer.ok) say(answer.notes?.join(' '));
  else if (answer.error) say(answer.error, !answer.stopped);
  return answer.ok;
}

/** What the owner waited for isn't wanted any more. */
export function dropWaiting(): void {
  const { waiting } = workshop;
  workshop.waiting = null;
  void waiting?.stop?.();
}

/** Opens a panel by its button's id; the same one again closes it. */
export function openPanel(id: string): boolean {
  const panel = workshop.panels.find((one) => one.id === id);
  if (!panel) return false;
  if (panel.press) panel.press();
  else {
    // A model that is still on its way would come up over it.
    if (panel.full) dropWaiting();
    const before = workshop.panel;
    if (before === panel) {
      closePanel();
      return true;
    }
    opener = document.activeElement === document.body ? null : document.activeElement;
    workshop.panel = panel;
    before?.closed?.();
    panel.opened?.();
  }
  redraw();
  return true;
}

/** Where the keyboard was when the panel opened. */
let opener: Element | null = null;

export function closePanel(): void {
  const before = workshop.panel;
  const at = document.activeElement;
  workshop.panel = null;
  before?.closed?.();
  redraw();
  // Whoever worked in it by keyboard goes on where they came from.
  if (before && at?.matches(':focus-visible'))
    setTimeout(() => {
      if (at.checkVisibility()) return;
      const back = [opener, document.getElementById(before.id)].find((one) => one?.checkVisibility());
      (back as HTMLElement | undefined)?.focus();
    });
}

/** The Library comes with a panel of its own. */
export const LIBRARY = PLACES.libraryOnRail;
export const hasLibrary = () => workshop.panels.some(({ id }) => id === LIBRARY);
