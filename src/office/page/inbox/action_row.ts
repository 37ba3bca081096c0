import { el, markup, type Drawn } from '../../../base/page/draw.js';
import { money } from '../../../base/core/money.js';
import { MESHY_USD } from '../../../threed/core/meshy_price.js';
import { whyNot, type Deed } from '../../core/deeds.js';
import type { InboxItem } from '../../core/state.js';
import { neighbours } from '../neighbours.js';
import { reportOn } from '../report/report.js';

/** A button of an Inbox entry. `name` is the key of its handler in CLICKS (clicks.ts). */
export function act(name: string, label: string, look = 'quiet', title?: string): Drawn {
  return el('button.btn.small', { key: name, type: 'button', class: look, 'data-act': name, title }, label);
}

export function actionRow(item: InboxItem): Drawn {
  if (!whyNot('retry', item))
    return el(
      'div.entry-acts',
      el('span.tag.bad', "Couldn't finish"),
      (!item.studio || neighbours.studio?.again) && act('retry', 'Try again', ''),
      act('del', 'Remove', 'quiet remove'),
    );
  const may = (deed: Deed) => !whyNot(deed, item);
  const approved = item.status === 'approved';
  return el(
    'div.entry-acts',
    ownActions(item),
    againActions(item),
    approved ? el('span.tag.good', 'Approved') : may('approve') && act('ok', 'Approve'),
    reportOn() && may('report') && act('reportai', 'Report', 'quiet', 'Report a problem with this AI answer'),
    act('del', 'Remove', 'quiet remove'),
  );
}

function ownActions(item: InboxItem): Drawn {
  const toPhone = () =>
    !whyNot('phone', item) && markup(neighbours.phone?.buttonHtml('tophone', '', item.uid));
  switch (item.kind) {
    case 'img':
      return [
        act('make3d', 'Make it 3D', '', `Meshy makes a model of it for about ${money(MESHY_USD)}`),
        act('imgopen', 'Open'),
        act('imgfolder', 'Show file'),
        act('imgsave', 'Save as'),
        toPhone(),
      ];
    case '3d':
      return [
        neighbours.workshop?.view && act('view3d', 'View in 3D', ''),
        neighbours.photos && act('photos', 'Photos & video'),
        toPhone(),
        act('folder', 'Show files'),
        item.model?.stl && act('stl', 'Save STL'),
        neighbours.studio && act('tools', 'Model tools', 'quiet', '3D Studio tools for this model'),
      ];
    case 'studio':
      return neighbours.studio?.again && act('stuagain', 'Make another', '');
    default:
      return [act('view', 'Open', ''), act('copy', 'Copy')];
  }
}

/**
 * Buttons that make a new version: the agent does it with the owner's feedback, or the 3D Studio with the same
 * settings.
 */
function againActions(item: InboxItem): Drawn {
  if (!whyNot('change', item)) return item.kind ? act('redo', 'Send back') : act('reply', 'Reply');
  const hint = 'Open the 3D Studio with the same settings';
  const isStudios = item.kind === '3d' && item.studio && neighbours.studio?.again !== undefined;
  return isStudios && act('stuagain', 'Make another', 'quiet', hint);
}
