import { el, type Drawn } from '../../../base/page/draw.js';
import { stuckJoints } from '../../core/needs.js';
import type { Part } from '../../core/parts.js';

/** Warns of the first part whose joints may not move, because it was scaled down and the gaps in them too. */
export function stuckNotice(parts: readonly Part[]): Drawn {
  const [tight] = stuckJoints(parts);
  return (
    tight &&
    el(
      'div.notice.stack.tight',
      { key: 'stuck' },
      el(
        'p',
        el('b', `${tight.record.name} may print stuck.`),
        ' It was scaled down, and the gaps in its joints with it. Undo that and make it smaller by its settings: they keep the gaps.',
      ),
    )
  );
}
