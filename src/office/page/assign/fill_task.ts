import { h } from '../../../base/page/dom.js';
import { button } from '../../../base/page/kit/controls.js';
import { taskBox } from './form.js';

/**
 * Longest task, in lines, that is inserted as if it were typed. The browser needs more time for each further
 * line; a thousand lines take seconds.
 */
const MOST_LINES = 100;

/** The owner's own text, which a ready-made task has replaced. */
let ownText = '';
/** Ready-made tasks that have been in the box since. The owner didn't write these, so they needn't be restored. */
const readyMade = new Set<string>();

const undo = h(
  'p.hint.assign-undo',
  { hidden: true, role: 'status' },
  h('span.grow', 'This took the place of what you had typed.'),
  button('Undo', () => write(ownText), 'small'),
);
taskBox.after(undo);
taskBox.addEventListener('input', offerUndo);

function offerUndo(): void {
  undo.hidden = !ownText.trim() || !readyMade.has(taskBox.value);
}

/** Inserts a task as if it were typed. After setting the value, Ctrl+Z would have nothing to undo. */
function write(task: string): void {
  taskBox.focus();
  taskBox.select();
  // While a dialog is open, the box can't get the focus, and the text would go into the focused field.
  const typable = document.activeElement === taskBox && task.split('\n').length <= MOST_LINES;
  if (typable && document.execCommand?.('insertText', false, task)) return;
  taskBox.value = task;
  taskBox.dispatchEvent(new Event('input', { bubbles: true }));
}

/** Empties the box after its task was sent. There is nothing left to undo. */
export function taskSent(): void {
  taskBox.value = ownText = '';
  readyMade.clear();
  offerUndo();
}

/** Puts a ready-made task into the box. The owner's own text can be restored with "Undo". */
export function fillTask(task: string): void {
  if (!readyMade.has(taskBox.value)) {
    ownText = taskBox.value;
    readyMade.clear();
  }
  write(task);
  if (taskBox.value !== ownText) readyMade.add(taskBox.value);
  offerUndo();
}
