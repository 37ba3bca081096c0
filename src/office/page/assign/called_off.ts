import type { Attachment } from '../../../ai/core/request.js';
import { h } from '../../../base/page/dom.js';
import { button } from '../../../base/page/kit/controls.js';
import type { JobExtra } from '../../core/job.js';
import { shortTitle } from '../../core/short_title.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { pending } from './files.js';
import * as form from './form.js';

interface Sent {
  id: string;
  task: string;
  files: readonly Attachment[];
  extra: JobExtra;
}

/** The last task that the owner stopped or removed from the queue, perhaps only to change a word in it. */
let stoppedTask: Sent | null = null;

const title = h('span.clip.grow');
const row = h(
  'p.hint.assign-undo',
  { hidden: true, role: 'status' },
  title,
  button('Bring it back', bringBack, 'small'),
);
form.taskBox.after(row);

/** Shows a button that brings a stopped task back into the form. Pass null to hide it, once another task was sent. */
export function offerBack(sent: Sent | null): void {
  stoppedTask = sent;
  row.hidden = !sent;
  title.textContent = sent && `Stopped: ${shortTitle(sent.task)}`;
}

function bringBack(): void {
  const { id, task, files, extra } = stoppedTask!;
  const { meshy, for3d, ...rest } = extra;
  offerBack(null);
  form.pictureUse.value = meshy ? 'meshy' : 'design';
  form.for3d.checked = Boolean(for3d);
  office.chooseAgent(id, task, rest);
  pending.push(...files);
  changed('files');
}
