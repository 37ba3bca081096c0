import { fill, h } from '../../../base/page/dom.js';
import { button } from '../../../base/page/kit/controls.js';
import { office } from '../actions.js';
import { changed, whenChanged } from '../events.js';
import { neighbours } from '../neighbours.js';
import { A, IDS, pic } from '../room/agents.js';
import { S } from '../store/office.js';
import { activeRow, isBusy, type ActiveRow } from './active_row.js';
import { forgetStopped, isStopping, markStopping } from './stopping.js';

/** The 3D Studio draws its own running jobs, and answers their buttons. */
const studioRows = h('div.stack');
const rows = h('ul.stack');
const empty = h('p.empty', 'Nobody is working on anything yet.');
export const working = h('section.working', h('h3', 'Working now'), studioRows, rows, empty);

let drawn = '';

/** Also called every few seconds, since "Working" turns into "Thinking" by itself. */
export function renderActive(): void {
  neighbours.phone?.stateSoon?.();
  if (document.hidden) return;
  const busy = IDS.map((id) => A[id]!).filter(isBusy);
  const { studio } = neighbours;
  forgetStopped([
    ...busy.flatMap(({ job }) => [job?.aiId, job?.imgId, job?.wsId]),
    ...(studio?.activeIds?.() ?? []),
  ]);
  const list = busy.map((agent) => activeRow(agent, Date.now()));
  const studioHtml = studio?.activeHtml?.() ?? '';
  const content = JSON.stringify([
    studioHtml,
    list.map((row) => [row, S.team[row.id]!.name, isStopping(row.job)]),
  ]);
  // A button under the pointer must not be replaced while it is clicked.
  if (content === drawn) return;
  drawn = content;
  studioRows.innerHTML = studioHtml;
  fill(rows, list.map(draw));
  empty.hidden = list.length > 0 || studioHtml !== '';
}

function draw(row: ActiveRow): HTMLElement {
  const { id, job, building, queued } = row;
  return h(
    'li.card.working-row',
    h('img.portrait', { src: pic(id), alt: '' }),
    h(
      'div.grow',
      h(
        'div.working-head',
        h('strong.clip', { title: S.team[id]!.name }, S.team[id]!.name),
        h('span.tag', { class: row.look }, row.state),
      ),
      row.task && h('p.working-task', { 'data-raw': true }, row.task),
      (building || job || queued > 0) &&
        h(
          'div.row',
          building && job && button('Watch live', () => neighbours.workshop?.open?.(job), 'small'),
          job && stopButton(id, job),
          queued > 0 && h('span.hint', `${queued} more in queue`),
          queued > 0 && button('Cancel queued', () => cancelQueued(id), 'small quiet'),
        ),
    ),
  );
}

function stopButton(id: string, job: string): HTMLElement {
  const stop = button(isStopping(job) ? 'Stopping…' : 'Stop', () => {
    office.stopJob(id);
    markStopping(job);
  });
  stop.classList.add('small');
  stop.disabled = isStopping(job);
  return stop;
}

function cancelQueued(id: string): void {
  const { length } = A[id]!.queue.splice(0);
  changed('active');
  office.note(`Canceled ${length} queued task${length === 1 ? '' : 's'} for ${S.team[id]!.name}.`);
}

whenChanged('active', renderActive);
