import { el, type Drawn } from '../../../base/page/draw.js';
import type { Build } from './build.js';

/** The right column while an agent builds: the task, its steps, and what the agent says. */
export function buildSide(build: Build): Drawn {
  const { task, steps, said, end, status, pic } = build;
  return [
    el('section', { key: 'task' }, el('h3', 'Task'), el('p', task)),
    el(
      'section.grow.scroll',
      { key: 'steps' },
      el('h3', 'Steps'),
      el(
        'ol.build-steps',
        steps.map(({ n, label, state, progress }, i) =>
          el(
            'li',
            { key: n, class: state },
            el('i', { 'aria-hidden': 'true' }, state === 'ok' ? '✓' : state === 'error' ? '!' : n),
            el(
              'div',
              el('span', label),
              state === 'error' &&
                el(
                  'small',
                  i < steps.length - 1 || !end ? "Didn't work. Trying another way." : "Didn't work.",
                ),
              state === 'running' &&
                !end &&
                el('small.spinner', progress ? `Building, ${Math.round(progress)}%` : 'Building'),
            ),
          ),
        ),
      ),
      !end && !steps.some(({ state }) => state === 'running') && el('p.spinner', status),
      end &&
        end.words
          .split('\n')
          .map((line, i) =>
            el(i ? 'p' : 'p.message', { key: `w${i}`, class: !i && end.ok ? 'good' : '' }, line),
          ),
    ),
    said && !end && el('div.says', { key: 'says' }, el('img', { src: pic, alt: '' }), el('p', said)),
  ];
}
