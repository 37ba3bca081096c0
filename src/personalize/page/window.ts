import './personalize.css';
import { attempt } from '../../base/page/attempt.js';
import { h } from '../../base/page/dom.js';
import { draw } from '../../base/page/draw.js';
import { panels, tabs } from '../../base/page/kit/choose.js';
import { dialog } from '../../base/page/kit/dialog.js';
import { etsyFields } from './etsy.js';
import { myOffers } from './offers.js';
import { findHalfMade, keepHalfMade } from './half_made.js';
import { renewMade } from './make.js';
import { makeOrders } from './orders.js';
import { back, own, refresh, ST, type SellTab } from './state.js';

const pencil = h('span.sell-sign', { 'aria-hidden': 'true' });
pencil.innerHTML =
  '<svg viewBox="0 0 10 10" width="20" height="20" shape-rendering="crispEdges"><path fill="#1f2747" d="M6 0h2v1h1v1h1v2H9v1H8v1H7v1H6v1H5v1H4v1H0V6h1V5h1V4h1V3h1V2h1V1h1z"/><path fill="#f3b544" d="M5 2h1v1h1v1h1v1H7v1H6v1H5v1H4V7H3V6H2V5h1V4h1V3h1z"/><path fill="#e06a55" d="M6 1h2v1h1v2H8V3H7V2H6z"/><path fill="#f3ecdf" d="M1 6h1v1h1v1h1v1H2V8H1z"/></svg>';

const layer = dialog({
  id: 'sellBox',
  prefix: 'sell',
  title: 'Sell personalized',
  about:
    'Buyers design their piece on a free page and paste a short code on Etsy. You paste the codes here and get print files.',
  sign: pencil,
  size: 'full',
  close: () => close(),
  body: null,
});
const body = layer.querySelector('.modal-body')!;

own.redraw = () => {
  if (!ST.open) return;
  const { rows } = ST;
  const choose = (tab: SellTab) => {
    ST.tab = tab;
    ST.picker = false;
    own.redraw();
  };
  draw(
    body,
    tabs(
      'Sell personalized',
      [
        { id: 'offers', label: 'My offers' },
        { id: 'orders', label: 'Make orders', count: rows.length || undefined },
        { id: 'fields', label: 'Etsy fields (no link)' },
      ],
      ST.tab,
      choose,
      { id: 'sellTabs' },
    ),
    panels('sellTabs', ST.tab, { offers: myOffers, orders: makeOrders, fields: etsyFields }),
  );
  keepHalfMade();
};

export async function open(tab?: SellTab): Promise<void> {
  if (!ST.sources) {
    const answer = await attempt(back.sources());
    if (!answer.ok) return own.office.note(answer.error ?? 'Something went wrong. Try again.', true);
    ST.sources = answer.sources;
    findHalfMade();
  }
  await Promise.all([refresh(), renewMade()]);
  if (tab) ST.tab = tab;
  if (!ST.draft) ST.sel ??= ST.offers[0]?.id ?? null;
  ST.open = true;
  layer.hidden = false;
  own.redraw();
}

/** Files are still being made after this. The draft and the pasted text are kept for the next opening. */
export function close(): void {
  if (ST.busy) return;
  ST.open = false;
  ST.picker = false;
  layer.hidden = true;
}
