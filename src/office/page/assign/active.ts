import { h } from '../../../base/page/dom.js';
import { draw, el, markup, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Work } from '../../core/work.js';
import { office } from '../actions.js';
import { changed, whenChanged } from '../events.js';
import { neighbours } from '../neighbours.js';
import { A, IDS, pic } from '../room/agents.js';
import { S } from '../state/office.js';
import { otherWork } from '../state/under_way.js';
import { activeRow, isBusy, type ActiveRow } from './active_row.js';
import { forgetStopped, isStopping, markStopping } from './stopping.js';

const rows = h('ul.stack');
export const working = h('section.working', h('h3', 'Working now'), rows);

/** Draws "Working now". It is also called every few seconds, because "Working" becomes "Thinking" after a while. */
export function renderActive(): void {
  neighbours.phone?.stateSoon?.();
  if (document.hidden) return;
  const busy = IDS.map((id) => A[id]!).filter(isBusy);
  const others = otherWork();
  forgetStopped(busy.flatMap(({ job }) => [job?.aiId, job?.imgId, job?.wsId]));
  draw(
    rows,
    others.map(otherRow),
    busy.map((agent) => row(activeRow(agent, Date.now()))),
    others.length + busy.length === 0 && el('li.empty', 'Nobody is working on anything yet.'),
  );
}

function otherRow({ id, by, sign, state, task, show, stop, stopping }: Work): Drawn {
  const isStopping = stopping?.() === true;
  return el(
    'li.card.working-row',
    { key: id },
    sign ? markup(sign, 'span') : S.team[by] && el('img.portrait', { src: pic(by), alt: '' }),
    el(
      'div.grow',
      el('div.working-head', el('strong', S.team[by]?.name ?? by), el('span.tag.warn', state)),
      el('p.working-task', task()),
      (show || stop) &&
        el(
          'div.row',
          show && press('Show', show, 'small'),
          stop && press(isStopping ? 'Stopping…' : 'Stop', stop, 'small', { disabled: isStopping }),
        ),
    ),
  );
}

function row({ id, job, building, queued, task, state, look }: ActiveRow): Drawn {
  return el(
    'li.card.working-row',
    { key: id },
    el('img.portrait', { src: pic(id), alt: '' }),
    el(
      'div.grow',
      el('div.working-head', el('strong', S.team[id]!.name), el('span.tag', { class: look }, state)),
      task && el('p.working-task', task),
      job &&
        el(
          'div.row',
          building && press('Watch live', () => neighbours.workshop?.open?.(job), 'small'),
          stopButton(id, job),
        ),
      queued > 0 &&
        el(
          'div.working-queue',
          el('span.hint', `${queued} more in queue`),
          press('Cancel queued', () => cancelQueued(id), 'small quiet'),
        ),
    ),
  );
}

function stopButton(id: string, job: string): Drawn {
  const stopping = isStopping(job);
  const stop = () => {
    office.stopJob(id);
    markStopping(job);
    renderActive();
  };
  return press(stopping ? 'Stopping…' : 'Stop', stop, 'small', { disabled: stopping });
}

function cancelQueued(id: string): void {
  const canceled = A[id]!.queue.splice(0);
  for (const job of canceled) job.calledOff?.();
  changed('active');
  const { length } = canceled;
  office.note(`Canceled ${length} queued task${length === 1 ? '' : 's'} for ${S.team[id]!.name}.`);
}

whenChanged('active', renderActive);
