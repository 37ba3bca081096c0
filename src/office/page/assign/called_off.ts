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

/**
 * Tasks that the owner stopped or removed from the queue, perhaps only to change a word in them. The latest comes last.
 */
let stoppedTasks: (Sent & { at: number })[] = [];
/** How long a stopped task is offered while others are sent, in milliseconds. */
const OFFERED_MS = 3_600_000;

const title = h('span.clip.grow');
const row = h(
  'p.hint.assign-undo',
  { hidden: true, role: 'status' },
  title,
  button('Bring it back', bringBack, 'small'),
);
form.taskBox.after(row);

/** Shows a button that brings a stopped task back into the form. */
export function offerBack(sent: Sent): void {
  stoppedTasks.push({ ...sent, at: Date.now() });
  offerLast();
}

/** Offers the latest stopped task. Call this when a task was sent, because the form then has room for the next one. */
export function offerLast(): void {
  stoppedTasks = stoppedTasks.filter(({ at }) => Date.now() - at < OFFERED_MS);
  const last = stoppedTasks.at(-1);
  const count = stoppedTasks.length > 1 ? ` (1 of ${stoppedTasks.length})` : '';
  row.hidden = !last;
  title.textContent = last ? `Stopped${count}: ${shortTitle(last.task)}` : '';
}

function bringBack(): void {
  const { id, task, files, extra } = stoppedTasks.pop()!;
  const { meshy, for3d, ...rest } = extra;
  // The next stopped task is offered once this one was sent. It would replace this one in the form.
  row.hidden = true;
  form.pictureUse.value = meshy ? 'meshy' : 'design';
  form.for3d.checked = Boolean(for3d);
  office.chooseAgent(id, task, rest);
  pending.push(...files);
  changed('files');
}
