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

/** Its owner has stopped it or taken it out of the queue, perhaps only to change a word. */
let last: Sent | null = null;

const title = h('span.clip.grow');
const row = h(
  'p.hint.assign-undo',
  { hidden: true, role: 'status' },
  title,
  button('Bring it back', bringBack, 'small'),
);
form.taskBox.after(row);

/** Null: another task was sent, so that one isn't wanted any more. */
export function offerBack(sent: Sent | null): void {
  last = sent;
  row.hidden = !sent;
  title.textContent = sent && `Stopped: ${shortTitle(sent.task)}`;
}

function bringBack(): void {
  const { id, task, files, extra } = last!;
  const { meshy, for3d, ...rest } = extra;
  offerBack(null);
  form.pictureUse.value = meshy ? 'meshy' : 'design';
  form.for3d.checked = Boolean(for3d);
  office.chooseAgent(id, task, rest);
  pending.push(...files);
  changed('files');
}
