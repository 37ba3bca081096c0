import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Part } from '../../core/parts.js';
import { step } from '../actions.js';

/**
 * Sculpting levels are the same surface with fewer or more faces. Large forms are shaped on a coarse level, details on
 * a fine one. The details follow when a coarser level is changed.
 */

/**
 * The coarser level that is shown, or null for the finest one. A coarser level has other points than the part itself.
 */
export function coarserLevel({ record: { levels } }: Part): number | null {
  return levels && levels.now < levels.count - 1 ? levels.now : null;
}

/** Shows the finest level, which everything but sculpting works on. */
export async function showFinestLevel(part: Part): Promise<boolean> {
  const { levels } = part.record;
  if (!levels || coarserLevel(part) === null) return true;
  return step('Showing all its detail…', {
    op: 'sculpt_levels',
    id: part.id,
    do: 'show',
    level: levels.count - 1,
  });
}

export function levels({ id, record }: Part): Drawn {
  const { count, now } = record.levels ?? { count: 1, now: 0 };
  const change = (text: string, what: 'add' | 'remove' | 'apply') =>
    press(text, () => step('Changing the levels…', { op: 'sculpt_levels', id, do: what }), 'small', {
      key: what,
    });
  return el(
    'section.stack.tight',
    { key: 'levels' },
    el('h3', 'Levels'),
    el(
      'p.hint',
      count > 1
        ? 'Shape large forms on 1. The details of the finer levels come along.'
        : 'A second, finer level for details: the form below can still be changed.',
    ),
    count > 1 &&
      segments(
        'Level to shape',
        Array.from({ length: count }, (_, i) => ({ id: String(i), label: String(i + 1) })),
        String(now),
        (level) =>
          void step('Changing the level…', { op: 'sculpt_levels', id, do: 'show', level: Number(level) }),
      ),
    el(
      'div.row',
      change('Add a finer level', 'add'),
      count > 1 && [change('Remove the finest', 'remove'), change('Make one again', 'apply')],
    ),
  );
}
