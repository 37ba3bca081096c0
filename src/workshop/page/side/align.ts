import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { chosenIds, step } from '../actions.js';

const WAYS = [
  { axis: 'x', label: 'Left, right', ends: ['Left', 'Middle', 'Right'] },
  { axis: 'y', label: 'Front, back', ends: ['Front', 'Middle', 'Back'] },
  { axis: 'z', label: 'Up, down', ends: ['Bottom', 'Middle', 'Top'] },
] as const;
const ENDS = ['low', 'middle', 'high'] as const;

/** Lines the selected parts up with the first one. */
export function align(): Drawn {
  return el(
    'details.fold',
    { key: 'align' },
    el('summary', 'Line up'),
    el(
      'div.align',
      WAYS.map(({ axis, label, ends }) => [
        el('span.hint', label),
        ends.map((end, i) =>
          press(
            end,
            () => step('Lining up…', { op: 'align', ids: chosenIds(), axis, to: ENDS[i] }),
            'small quiet',
          ),
        ),
        chosenIds().length > 2
          ? press(
              'Even gaps',
              () => step('Lining up…', { op: 'align', ids: chosenIds(), axis, to: 'spread' }),
              'small quiet',
            )
          : el('span'),
      ]),
    ),
  );
}
