import { Vector3 } from 'three';
import { topLayer } from '../../base/page/kit/layers.js';
import { middleOf } from '../core/geometry.js';
import { keyOf } from './key_of.js';
import { mode, openMode } from './modes/modes.js';
import { closePanel, workshop } from './state.js';
import { isTyped } from './side/number.js';
import type { PointerInput } from './view/pointer_input.js';
import type { KeyPointer } from './view/key_pointer.js';
import { gizmo, stage } from './view/view.js';

/** Keyboard shortcuts. They work everywhere in the Workshop except in text fields. */
export function watchKeys(
  root: HTMLElement,
  input: PointerInput,
  keyPointer: KeyPointer,
  ways: { save(): unknown },
): void {
  // Tab only switches the mode after a click into the view. For keyboard users, Tab has to move on to the next button.
  const { canvas } = stage();
  canvas.addEventListener('pointerdown', () => (canvas.dataset.clicked = ''));
  canvas.addEventListener('blur', () => delete canvas.dataset.clicked);

  document.addEventListener(
    'keydown',
    (event) => {
      if (event.defaultPrevented || topLayer() !== root) return;
      const { editing } = workshop;
      const at = event.target as HTMLElement;
      const typing = at.matches('input:not([type=checkbox], [type=range], [type=color]), textarea, select');
      const inView = at === canvas || at === document.body;
      const key = keyOf(event);
      if (event.key === 'Escape') {
        if (!typing && escape()) event.preventDefault();
        return;
      }
      const canTurn = event.altKey || (!editing?.chosen.length && !usesPointer());
      if (inView && !event.ctrlKey && !event.metaKey && canTurn && turnView(key))
        return event.preventDefault();
      if (key === 'a' && (event.ctrlKey || event.metaKey) && !typing) {
        // Otherwise the browser selects the page's text, and the next stroke drags that text instead of painting.
        event.preventDefault();
        if (editing && !editing.locked && !input.busy && !workshop.panel?.full) mode().key?.(event);
        return;
      }
      if (!editing || workshop.answerDiscard) return;
      const dragging = input.busy || gizmo().dragging;
      if (event.ctrlKey || event.metaKey) {
        // During a drag there is no undo, redo or save: the drag belongs to the model as it was when it began.
        if ((dragging || keyPointer.busy) && /^[syz]$/.test(key)) return event.preventDefault();
        if (key === 's') {
          // A typed number only takes effect when its field loses the focus.
          if (typing) at.blur();
          void ways.save();
        } else if ((typing && isWriting(at)) || event.altKey) return;
        else if (key === 'z' && event.shiftKey) editing.redo();
        else if (key === 'z') editing.undo();
        else if (key === 'y') editing.redo();
        else return;
        return event.preventDefault();
      }
      if (typing || editing.locked || dragging || workshop.panel?.full) return;
      if (at === canvas && usesPointer() && keyPointer.key(event)) return event.preventDefault();
      if (keyPointer.busy) return;
      if (event.key === 'Tab') {
        if (!('clicked' in canvas.dataset) || !inView || event.shiftKey) return;
        void openMode(workshop.mode === 'edit' ? 'object' : 'edit');
        return event.preventDefault();
      }
      const moves = /^(arrow|page|home|end|enter| )/.test(key);
      if (moves && !inView) return;
      if (key === 'home' || (key === 'f' && !event.shiftKey)) stage().fit(editing.chosen);
      else if (!mode().key?.(event)) return;
      event.preventDefault();
    },
    true,
  );

  /** Cancels a drag; if there is none, closes a panel; if none is open, clears the selection. */
  function escape(): boolean {
    if (input.cancel() || keyPointer.cancel() || gizmo().cancel()) return true;
    if (workshop.awaitingClick) {
      workshop.awaitingClick.stop();
      return true;
    }
    if (workshop.answerDiscard) return false;
    if (workshop.panel) {
      if (!workshop.panel.escape?.()) closePanel();
      return true;
    }
    // An open step inside the side panel handles Escape itself.
    if (root.querySelector('.ws-side [data-escape]')) return false;
    if (!workshop.editing?.chosen.length || workshop.mode !== 'object') return false;
    workshop.editing.choose([]);
    return true;
  }
}

/** Whether the arrow keys and the space bar replace the mouse: brushes, cuts and magnets need a place on the model. */
const usesPointer = () =>
  workshop.editing !== null &&
  (workshop.awaitingClick !== null ||
    (workshop.panel ? workshop.panel.pointer !== undefined : workshop.mode !== 'object'));

/** Turns the view with the arrow keys, and zooms with plus and minus. Returns false for other keys. */
function turnView(key: string): boolean {
  const { rig } = stage();
  const box = stage().box();
  const middle = box ? new Vector3(...middleOf(box)) : new Vector3();
  const turns: Record<string, [number, number]> = {
    arrowleft: [-0.15, 0],
    arrowright: [0.15, 0],
    arrowup: [0, -0.12],
    arrowdown: [0, 0.12],
  };
  if (turns[key]) rig.turn(middle, ...turns[key]);
  else if (key === '+' || key === '=') rig.zoom(middle, 0.85);
  else if (key === '-') rig.zoom(middle, 1.18);
  else return false;
  stage().cameraMoved();
  return true;
}

/** Whether Ctrl+Z belongs to the field. In a number field, only if something was just typed there. */
const isWriting = (field: HTMLElement) =>
  field.closest('.number') ? isTyped() : !(field instanceof HTMLSelectElement);
