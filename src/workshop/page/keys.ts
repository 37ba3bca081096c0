import { Vector3 } from 'three';
import { topLayer } from '../../base/page/kit/layers.js';
import { middleOf } from '../core/place.js';
import { keyOf } from './key_of.js';
import { mode, takeMode } from './modes/modes.js';
import { closePanel, workshop } from './state.js';
import { isTyped } from './side/number.js';
import type { Hand } from './view/hand.js';
import type { KeyPointer } from './view/key_pointer.js';
import { gizmo, stage } from './view/view.js';

/** The tools' letters work everywhere in the Workshop except where one types. */
export function watchKeys(
  root: HTMLElement,
  hand: Hand,
  pointer: KeyPointer,
  ways: { save(): unknown },
): void {
  // Whoever came to the view with Tab goes on with Tab; whoever clicked into it changes the mode.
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
      const turns = event.altKey || (!editing?.chosen.length && !pointing());
      if (inView && !event.ctrlKey && !event.metaKey && turns && look(key)) return event.preventDefault();
      if (key === 'a' && (event.ctrlKey || event.metaKey) && !typing) {
        // The page's own text, once selected, would be dragged about instead of painting.
        event.preventDefault();
        if (editing && !editing.locked && !hand.busy && !workshop.panel?.full) mode().key?.(event);
        return;
      }
      if (!editing || workshop.asking) return;
      const dragging = hand.busy || gizmo().dragging;
      if (event.ctrlKey || event.metaKey) {
        // A stroke belongs to the model it was begun on.
        if ((dragging || pointer.busy) && /^[syz]$/.test(key)) return event.preventDefault();
        if (key === 's') {
          // A number is taken in when its field is left.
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
      if (at === canvas && pointing() && pointer.key(event)) return event.preventDefault();
      if (pointer.busy) return;
      if (event.key === 'Tab') {
        if (!('clicked' in canvas.dataset) || !inView || event.shiftKey) return;
        void takeMode(workshop.mode === 'edit' ? 'object' : 'edit');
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

  /** First a drag, then a panel, then the selection. */
  function escape(): boolean {
    if (hand.cancel() || pointer.cancel() || gizmo().cancel()) return true;
    if (workshop.picking) {
      workshop.picking.stop();
      return true;
    }
    if (workshop.asking) return false;
    if (workshop.panel) {
      if (!workshop.panel.escape?.()) closePanel();
      return true;
    }
    // A step inside a panel has its own way back.
    if (root.querySelector('.ws-side [data-escape]')) return false;
    if (!workshop.editing?.chosen.length || workshop.mode !== 'object') return false;
    workshop.editing.choose([]);
    return true;
  }
}

/** Brushes, cuts and magnets ask for a place on the model. */
const pointing = () =>
  workshop.editing !== null &&
  (workshop.picking !== null ||
    (workshop.panel ? workshop.panel.hand !== undefined : workshop.mode !== 'object'));

/** Without anything chosen the arrows turn the view, plus and minus zoom; with Alt they always do. */
function look(key: string): boolean {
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
  stage().turned();
  return true;
}

/** Ctrl+Z takes back letters only where some were just typed. */
const isWriting = (field: HTMLElement) =>
  field.closest('.number') ? isTyped() : !(field instanceof HTMLSelectElement);
