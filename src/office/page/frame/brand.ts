import { CHIEF } from '../../core/desks.js';
import { $ } from '../../../base/page/dom.js';
import { whenChanged } from '../events.js';
import { pic } from '../room/agents.js';

/** Shows the portrait of agent 13, who runs the Master Office, in the header. */
export function renderBrand(): void {
  $<HTMLImageElement>('#brandPic').src = pic(CHIEF);
}

whenChanged('brand', renderBrand);
