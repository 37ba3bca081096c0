import { fill, h } from '../../../base/page/dom.js';
import { LIBRARY } from '../../core/library/index.js';
import { TEMPLATES, typeOf } from '../../core/templates/index.js';
import { office } from '../actions.js';
import { track } from '../frame/notices.js';
import { S } from '../state/office.js';
import { fillTask } from './fill_task.js';
import { ideas, taskBox } from './form.js';

/** Shows ready-made tasks for the agent's role. There are none if the owner has changed the role. */
export function renderIdeas(id: string | null): void {
  const type = typeOf(S.settings.biz);
  const isTemplateJob = id !== null && S.team[id]?.role === TEMPLATES[type].agents[id]?.[0];
  const entries = (isTemplateJob && LIBRARY[type][id]) || [];
  ideas.hidden = entries.length === 0;
  fill(
    ideas,
    h('span.hint', 'Ready-made:'),
    entries.map(({ title, text, needsInput = false }) =>
      h(
        'button.chip',
        {
          type: 'button',
          title: needsInput
            ? 'Fills in the task. Paste your details at the end.'
            : 'Fills in the task. Edit it if you like, then Send.',
          onclick: () => take(text, needsInput),
        },
        needsInput ? `${title} ✎` : title,
      ),
    ),
  );
}

function take(text: string, needsInput: boolean): void {
  fillTask(text);
  taskBox.setSelectionRange(text.length, text.length);
  taskBox.scrollTop = taskBox.scrollHeight;
  office.note(
    needsInput
      ? 'Paste your details at the end of the task, then click Send.'
      : 'Task filled in. Change anything you like, then click Send.',
  );
  taskBox.scrollIntoView({ block: 'nearest' });
  track('library');
}
