import { $, h } from '../../base/page/dom.js';
import { busyWhile } from '../../base/page/kit/busy.js';
import type { OfficeApi } from '../../office/core/context.js';
import { addFeature } from '../../office/page/api.js';

const SELLS = /market research|listing|copywriter|\bseo\b/i;

/** The button for keyword research. It's shown while an agent who writes listings or researches markets is selected. */
function create(office: OfficeApi) {
  const entry = h(
    'div.stack',
    { hidden: true },
    h(
      'button.btn',
      {
        type: 'button',
        onclick: ({ currentTarget }) =>
          busyWhile(currentTarget as HTMLElement, async () => (await import('./window.js')).open(office)),
      },
      'Keyword and price research',
    ),
    h('p.hint', 'Etsy or TikTok Shop: find the words buyers search, then write the listing.'),
  );
  $('#costLine').after(entry);
  return {
    role(id: string | null) {
      const agent = office.S.team[id ?? ''];
      const sells = agent !== undefined && SELLS.test(`${agent.role} ${agent.name}`);
      entry.hidden = !sells || office.S.settings.biz.type === 'realestate';
    },
  };
}

addFeature({ create: (office) => ({ keywords: create(office) }) });
