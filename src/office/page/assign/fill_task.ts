import { h } from '../../../base/page/dom.js';
import { button } from '../../../base/page/kit/controls.js';
import { taskBox } from './form.js';

let typed = '';
let filled = '';

const undo = h(
  'p.hint.assign-undo',
  { hidden: true, role: 'status' },
  h('span.grow', 'This took the place of what you had typed.'),
  button(
    'Undo',
    () => {
      write(typed);
      taskBox.focus();
    },
    'small',
  ),
);
taskBox.after(undo);
taskBox.addEventListener('input', () => (undo.hidden = true));

function write(task: string): void {
  taskBox.value = task;
  taskBox.dispatchEvent(new Event('input', { bubbles: true }));
}

/** Puts a task into the box for the owner. What they had typed there can be brought back. */
export function fillTask(task: string): void {
  // Of several tasks, one after the other, none is the owner's own.
  if (taskBox.value !== filled) typed = taskBox.value;
  write((filled = task));
  undo.hidden = !typed.trim() || typed === task;
}
