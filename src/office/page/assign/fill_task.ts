import { h } from '../../../base/page/dom.js';
import { button } from '../../../base/page/kit/controls.js';
import { taskBox } from './form.js';

/** The browser types line by line, each slower than the last: a thousand take seconds. */
const MOST_LINES = 100;

let typed = '';
/** The tasks that took its place, one after the other: none of them is the owner's own. */
const filled = new Set<string>();

const undo = h(
  'p.hint.assign-undo',
  { hidden: true, role: 'status' },
  h('span.grow', 'This took the place of what you had typed.'),
  button('Undo', () => write(typed), 'small'),
);
taskBox.after(undo);
taskBox.addEventListener('input', offerUndo);

function offerUndo(): void {
  undo.hidden = !typed.trim() || !filled.has(taskBox.value);
}

/** As if it were typed: setting the value would leave Ctrl+Z nothing to take back. */
function write(task: string): void {
  taskBox.focus();
  taskBox.select();
  // Under a dialog the box gets no focus, and the text would go to whatever has it.
  const typable = document.activeElement === taskBox && task.split('\n').length <= MOST_LINES;
  if (typable && document.execCommand?.('insertText', false, task)) return;
  taskBox.value = task;
  taskBox.dispatchEvent(new Event('input', { bubbles: true }));
}

/** The box is empty after its task was sent: nothing took anybody's place any more. */
export function taskSent(): void {
  taskBox.value = typed = '';
  filled.clear();
  offerUndo();
}

/** Puts a task into the box for the owner. What they had typed there can be brought back. */
export function fillTask(task: string): void {
  if (!filled.has(taskBox.value)) {
    typed = taskBox.value;
    filled.clear();
  }
  write(task);
  if (taskBox.value !== typed) filled.add(taskBox.value);
  offerUndo();
}
