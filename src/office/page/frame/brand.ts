import { CHIEF } from '../../core/desks.js';
import { $ } from '../../../base/page/dom.js';
import { whenChanged } from '../events.js';
import { pic } from '../room/agents.js';

/** The header shows who runs the Master Office. */
export function renderBrand(): void {
  $<HTMLImageElement>('#brandPic').src = pic(CHIEF);
}

whenChanged('brand', renderBrand);
