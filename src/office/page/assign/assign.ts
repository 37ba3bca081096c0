import './assign.css';
import { $ } from '../../../base/page/dom.js';
import { office } from '../actions.js';
import { neighbours } from '../neighbours.js';
import { working } from './active.js';
import { chooseFirst, nameSend, setRole } from './choose.js';
import { takeDrops } from './files.js';
import * as form from './form.js';
import { bringHalfWritten, keepHalfWritten } from './half_written.js';
import { send } from './send.js';

form.agentSel.addEventListener('change', () => {
  chooseFirst('');
  setRole();
});
form.repeat.addEventListener('change', nameSend);
form.sendButton.addEventListener('click', () => void send());
form.taskBox.addEventListener('keydown', (event) => {
  if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
  event.preventDefault();
  form.sendButton.click();
});
form.lockCard.addEventListener('click', (event) => {
  if ((event.target as Element).closest('button')) neighbours.manager?.open();
});
// An error message about the task disappears once the owner edits the task.
form.taskBox.addEventListener('input', () => {
  if ($('#note').classList.contains('bad')) office.note('');
});
takeDrops(form.form);

for (const kind of ['input', 'change']) form.form.addEventListener(kind, keepHalfWritten);
addEventListener('pagehide', keepHalfWritten);
bringHalfWritten();

$('#tab-assign').append(form.form, working);
