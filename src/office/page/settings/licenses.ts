import { h } from '../../../base/page/dom.js';
import { button } from '../../../base/page/kit/controls.js';
import { dialog, openOver } from '../../../base/page/kit/dialog.js';
import { onEscape } from '../../../base/page/kit/escape.js';
import { CREDITS } from './credits.js';

const close = onEscape(button('Close', () => (box.hidden = true)));
close.id = 'closeLicenses';

const box = dialog({
  id: 'licensesBox',
  title: 'Open-source licenses',
  body: [
    h('p.hint', 'Pelmora is built with the help of this open-source software. Thank you to its authors.'),
    h(
      'ul.set-credits',
      CREDITS.map(({ name, license, notice }) =>
        h('li', h('strong', name), ` · ${license}`, h('p.hint', notice)),
      ),
    ),
  ],
  foot: close,
});

export function openLicenses(): void {
  openOver(box);
}
