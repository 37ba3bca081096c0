import { attempt } from '../../base/page/attempt.js';
import { on } from '../../base/page/bridge.js';
import { h } from '../../base/page/dom.js';
import { addFeature } from '../../office/page/api.js';
import { MONEY_EVENT } from '../core/channels.js';
import { back, own, reload, ST, type ShopTab } from './state.js';
import { count } from './words.js';

declare global {
  var PLM_SHOP: {
    open(tab?: ShopTab): Promise<void>;
    close(): void;
    state(): typeof ST;
    refresh(): Promise<void>;
  };
}

const open = async (tab?: ShopTab) => (await import('./window.js')).open(tab);

globalThis.PLM_SHOP = {
  open,
  close: () => void import('./window.js').then(({ close }) => close()),
  state: () => ST,
  refresh: reload,
};

const dot = h('span.badge.warn#shopDot', { hidden: true });
own.redraw = () => {};
own.showLow = (items) => {
  dot.hidden = items === 0;
  dot.textContent = String(items);
  dot.title = `${count(items, 'item')} ${items === 1 ? 'is' : 'are'} running low`;
};

async function lookForLow(): Promise<void> {
  const answer = await attempt(back.low());
  if (answer.ok) own.showLow(answer.low.length);
}

addFeature({
  buttons: [
    {
      id: 'shopBtn',
      label: 'My shop',
      title: 'My shop: money, stock and your order board',
      open: () => open(),
    },
  ],
  create(office) {
    own.office = office;
    document.getElementById('shopBtn')?.append(' ', dot);
    on(MONEY_EVENT, (event) => {
      if (event.what === 'alert') void lookForLow();
      // A note such as "Sent to…" describes the order's last step, so it's removed when the order changes.
      if (event.what === 'changed' && 'order' in event && ST.work.get(event.order)?.is !== 'busy')
        ST.work.delete(event.order);
    });
    // Waits a moment, because the office has more urgent requests when it starts.
    setTimeout(() => void lookForLow(), 1500);
  },
});
