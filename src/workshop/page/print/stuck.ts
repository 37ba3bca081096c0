import { el, type Drawn } from '../../../base/page/draw.js';
import { stuck } from '../../core/needs.js';
import type { Part } from '../../core/parts.js';

/** Says of the first part whose joints were scaled down with it that they may not move. */
export function mayStick(parts: readonly Part[]): Drawn {
  const [tight] = stuck(parts);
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
