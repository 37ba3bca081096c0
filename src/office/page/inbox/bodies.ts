import { modelSize } from '../../../base/core/model_size.js';
import { el, markup, type Drawn } from '../../../base/page/draw.js';
import { phoneKind } from '../../../phone/core/file_kinds.js';
import { printTrouble } from '../../../printer/core/printable.js';
import { printable } from '../../../printer/page/api.js';
import { plainText } from '../../core/md.js';
import type { InboxItem } from '../../core/state.js';
import { changed } from '../events.js';
import { neighbours } from '../neighbours.js';
import { act } from './action_row.js';
import { thumbnail } from './thumbs.js';

/**
 * Characters of an answer in the list. The preview has no room for more, and whole answers would slow the list
 * down.
 */
const PREVIEW = 700;

export function body(item: InboxItem): Drawn {
  switch (item.kind) {
    case 'img':
      return withPicture(item, 'imgopen', 'Picture', 'Open the picture');
    case '3d':
      return [withPicture(item, 'view3d', 'Model preview', 'View in 3D'), facts(item.model)];
    case 'studio':
      return [withPicture(item, 'stuprev', 'Preview', 'Open the picture'), files(item)];
    case 'biz':
      return neighbours.manager?.body(item) ?? textBody(item);
    default:
      return textBody(item);
  }
}

function textBody(item: InboxItem): Drawn {
  return el(
    'div.entry-text',
    { 'data-act': 'view', title: 'Open the full result', class: item.error ? 'bad' : '' },
    item.error ? item.text : plainText(item.text.slice(0, PREVIEW)),
  );
}

function withPicture(item: InboxItem, action: string, alt: string, title: string): Drawn {
  return el(
    'div.entry-picture',
    el(
      'button.entry-thumb',
      { type: 'button', 'data-act': action, title, 'aria-label': title },
      thumbnail(item.thumb, alt),
    ),
    item.text && el('p.entry-note', item.text.slice(0, PREVIEW)),
  );
}

function facts(model: InboxItem['model']): Drawn {
  if (!model) return null;
  const { size, faces, openEdges, stl, plates = [] } = model;
  const trouble = printTrouble(
    model,
    printable(model, () => changed('inbox')),
  );
  const known = [
    size && modelSize(size),
    faces != null && `${Number(faces).toLocaleString('en-US')} faces`,
    plates.length > 1 && `${plates.length} prints, one for each plate`,
    stl &&
      (trouble ||
        (openEdges ? 'a few small gaps (your slicer fixes them)' : 'ready to print: no holes or gaps')),
  ].filter(Boolean);
  return known.length > 0 && el('p.hint', known.join(' · '));
}

function files(item: InboxItem): Drawn {
  const rows = (item.out?.files ?? []).map((file, i) =>
    el(
      'li',
      { 'data-file': i },
      el('span.tag', (file.type || 'file').toUpperCase()),
      el('span.grow.clip', { title: file.label }, file.label),
      act('sfopen', 'Open'),
      act('sffolder', 'Show files'),
      act('sfsave', 'Save as'),
      phoneKind(file.path) && markup(neighbours.phone?.buttonHtml('sftophone', '', item.uid, i)),
    ),
  );
  return rows.length > 0 && el('ul.entry-files', rows);
}
