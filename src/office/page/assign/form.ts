import { sysText } from '../../../base/core/system_words.js';
import { h } from '../../../base/page/dom.js';
import { DAYS, FREQUENCIES } from '../../core/schedule.js';
import { noteLine } from '../frame/note.js';
import { attachButton, fileList } from './files.js';

/** The controls of the Assign form. Their behavior is in the other files of this folder. */
export const face = h('img.portrait', { alt: '' });
export const agentSel = h('select.input#agentSel', { 'aria-label': 'Agent' });
export const roleLine = h('p#roleLine');
export const costLine = h('p.hint#costLine');
export const lockCard = h('div.card', { hidden: true });
export const ideas = h('div.assign-ideas', { hidden: true });

export const taskBox = h('textarea.input#task', {
  rows: 4,
  'aria-label': 'Task',
  placeholder: sysText`Describe the task. You can drop files here too (PDF, images, text or CSV). Ctrl+Enter sends.`,
});

export const pictureUse = h(
  'select.input',
  { 'aria-label': 'This picture' },
  // The default, because Meshy sees only the picture. Of the task's words, it would use nothing but the size.
  h('option', { value: 'design' }, 'Use it as a reference and design the model'),
  h('option', { value: 'meshy' }, 'Turn it into a 3D model (Meshy)'),
);
export const pictureRow = h('label.assign-line', { hidden: true }, h('span', 'This picture'), pictureUse);
/** Whether the attached picture goes to Meshy instead of the 3D designer. */
export const asksMeshy = (): boolean => !pictureRow.hidden && pictureUse.value === 'meshy';
export const for3d = h('input', { type: 'checkbox' });
export const for3dRow = h(
  'label.check',
  { hidden: true },
  for3d,
  h('span', 'For a 3D model: one whole object on a plain background'),
);

export const repeat = h(
  'select.input#repeat',
  { 'aria-label': 'Repeat' },
  h('option', { value: 'once' }, 'Run once now'),
  Object.entries(FREQUENCIES).map(([value, { choice }]) => h('option', { value }, choice)),
);
/** Weekdays as in `Schedule.dow` ("0" is Sunday), starting with Monday. */
const WEEK = ['1', '2', '3', '4', '5', '6', '0'];
export const weekday = h(
  'select.input',
  { 'aria-label': 'Weekday' },
  WEEK.map((dow) => h('option', { value: dow }, DAYS[Number(dow)])),
);
export const time = h('input.input', { type: 'time', value: '09:00', 'aria-label': 'Time' });
export const whenRow = h('div.assign-when', { hidden: true }, weekday, time);

export const sendButton = h('button.btn.primary#send', { type: 'button' }, 'Send to agent');

export const form = h(
  'div.assign-form',
  h('div.assign-agent', face, h('div.grow', agentSel)),
  h('div.assign-about', roleLine, costLine),
  lockCard,
  ideas,
  h('div.assign-task', taskBox),
  pictureRow,
  for3dRow,
  h('div.assign-end', fileList, h('div.assign-send', attachButton, repeat, whenRow, sendButton), noteLine()),
);
