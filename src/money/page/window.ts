import { sysText } from '../../base/core/system_words.js';
import './money.css';
import './orders/board.css';
import './stock/stock.css';
import './products/products.css';
import './settings.css';
import { dayKey } from '../../base/core/dates.js';
import { someOf } from '../../base/core/listed.js';
import { on } from '../../base/page/bridge.js';
import { h } from '../../base/page/dom.js';
import { draw, el, type Drawn } from '../../base/page/draw.js';
import { keep, kept } from '../../base/page/kept.js';
import { panels, tabs } from '../../base/page/kit/choose.js';
import { button } from '../../base/page/kit/controls.js';
import { dialog } from '../../base/page/kit/dialog.js';
import { press, running } from '../../base/page/kit/drawn.js';
import { PRINTERS_CHANGED } from '../../printer/core/channels.js';
import { ANSWERS, questionOf } from '../../sync/core/question.js';
import type { SyncState } from '../../sync/core/status.js';
import { staysHere } from '../../sync/page/api.js';
import { MONEY_EVENT, type OrderView } from '../core/channels.js';
import { isShipped, leftWords, PRINTED, STEPS } from '../core/orders.js';
import { boardTab } from './orders/board.js';
import { pickOrders } from './orders/import_sheet.js';
import { orderPanel } from './orders/order_panel.js';
import { forgetCodes } from './orders/buyer_pieces.js';
import { overviewTab } from './overview.js';
import { productsTab } from './products/products.js';
import { settingsTab } from './settings.js';
import { sign } from './signs.js';
import { own, reload, shop, show, ST, stepOf, type ShopTab } from './state.js';
import { stockTab } from './stock/stock.js';
import { toast } from './toast.js';
import { keepUnsaved, restoreUnsaved } from './unsaved.js';

const coin = h('span');
draw(coin, sign('coin', 3));

const whereKept = h('span');

/**
 * A question that sync asks the owner, and the reason why sync fails. While either is set, the owner's other computer
 * may have other data.
 */
let question: SyncState['question'] = null;
let syncError = '';

const layer = dialog({
  id: 'shopBox',
  prefix: 'shop',
  title: 'My shop',
  about: ["What each sale really earns, what's running low, and your print queue.", whereKept],
  sign: coin,
  size: 'full',
  beside: button('Import orders', pickOrders),
  close: () => close(),
  body: null,
});
const body = layer.querySelector('.modal-body')!;
const closer = layer.querySelector('#shopClose')!;

restoreUnsaved();

own.redraw = () => {
  keepUnsaved();
  if (!ST.open) return;
  whereKept.textContent = staysHere(sysText` Kept on this PC only.`);
  own.sheet?.();
  closer.toggleAttribute('data-escape', ST.busy === 0);
  if (!ST.d) return draw(body, el('p.message.spinner.shelf', 'Opening your shop book…'));
  const { board, low, products } = shop();
  const openCount = board.filter((order) => !isShipped(stepOf(order))).length;
  draw(
    body,
    tabs(
      'My shop',
      [
        { id: 'overview', label: 'Overview' },
        { id: 'orders', label: 'Orders', count: openCount || undefined },
        { id: 'stock', label: 'Stock', count: low.length || undefined, look: 'warn' },
        { id: 'products', label: 'Products', count: products.length || undefined },
        { id: 'settings', label: 'Fees & settings' },
      ],
      ST.tab,
      (tab: ShopTab) => show({ tab, order: null }),
      { id: 'shopTabs' },
    ),
    el(
      'div.shop-under',
      banner(),
      ST.importing !== null &&
        !own.sheet &&
        el(
          'div.notice.strip',
          { key: 'importing' },
          running({ part: ST.importing / 100, line: 'Reading the orders file…', clock: `${ST.importing}%` }),
        ),
      panels('shopTabs', ST.tab, {
        overview: overviewTab,
        orders: boardTab,
        stock: stockTab,
        products: productsTab,
        settings: settingsTab,
      }),
      ST.tab === 'orders' && orderPanel(),
    ),
  );
};

/** The most important message for the owner, shown above each tab. */
function banner(): Drawn {
  const { readOnly, readOnlyWhy, recovered, low } = shop();
  const strip = (look: string, title: string, ...words: Drawn[]) =>
    el('div.notice.strip', { key: 'banner', class: look }, el('b', title), ' ', words);
  if (readOnly)
    return strip(
      'bad',
      'Read only.',
      readOnlyWhy || 'This shop book was saved by a newer Pelmora. Update Pelmora to change it.',
    );
  if (recovered)
    return strip(
      '',
      'Restored from a backup.',
      recovered === 'none'
        ? "Your shop book couldn't be read and no backup could either, so it starts empty. The damaged file was kept in the app's data folder."
        : "Your shop book couldn't be read, so the newest backup was opened. Check your last few changes.",
    );
  if (question)
    return strip(
      '',
      questionOf(question),
      ANSWERS[question.side].map(([label, choice]) =>
        press(label, () => plm.sync.mass(choice), 'small', { key: choice }),
      ),
    );
  if (syncError) return strip('', 'Not in sync with your other computer.', syncError);
  if (low.length === 0) return null;
  const lowItems = low.map((item) => `${item.name} (${leftWords(item)})`);
  return strip(
    '',
    'Running low:',
    el('span', someOf(lowItems)),
    ST.tab !== 'stock' && press('See stock', () => show({ tab: 'stock', order: null }), 'small'),
  );
}

export async function open(tab?: ShopTab): Promise<void> {
  if (tab) ST.tab = tab;
  ST.open = true;
  layer.hidden = false;
  forgetCodes();
  own.redraw();
  void plm.sync.status().then(onSyncStatus, () => {});
  await reload();
}

function onSyncStatus(status: SyncState): void {
  syncError = status.stuck ? status.trouble : '';
  reportReplaced(status.gaveWay);
  const { kinds = {} } = status.question ?? {};
  question = ['orders', 'products', 'spools', 'parts', 'packaging'].some((kind) => kind in kinds)
    ? status.question
    : null;
  own.redraw();
}
plm.sync.onStatus(onSyncStatus);

const REPORTED_KEY = 'pelmora.gaveWay';

/** Tells the owner once if sync has replaced values that were changed on two computers at the same time. */
function reportReplaced(gaveWay: SyncState['gaveWay']): void {
  if (!ST.open || !gaveWay || kept(REPORTED_KEY) === gaveWay.file) return;
  keep(REPORTED_KEY, gaveWay.file);
  const records = someOf(gaveWay.about);
  toast(`Changed on two computers at once: ${records}. Settings > Sync across computers says more.`, 'warn');
}

/** Closes the dialog. Making and sending files continues. */
export function close(): void {
  ST.open = false;
  ST.order = null;
  layer.hidden = true;
}

/**
 * Reloads the data after midnight. Otherwise, on the first of a month, an open shop would still show last month as
 * "This month".
 */
let day = dayKey();
window.setInterval(() => {
  if (day === dayKey()) return;
  day = dayKey();
  if (ST.open) void reload();
}, 60_000);

/** Waits a moment before loading, because many orders may change at once, such as when a plate is finished. */
let reloadTimer = 0;
function reloadSoon(): void {
  clearTimeout(reloadTimer);
  reloadTimer = window.setTimeout(() => void reload(), 60);
}

/**
 * Redraws at most ten times a second, because reading a large file reports its progress a hundred times within
 * seconds.
 */
let redrawTimer = 0;

on(PRINTERS_CHANGED, () => {
  if (ST.open) reloadSoon();
});

on(MONEY_EVENT, (event) => {
  if (event.what === 'progress') {
    ST.importing = event.pct;
    redrawTimer ||= window.setTimeout(() => {
      redrawTimer = 0;
      own.redraw();
    }, 100);
  }
  if (!ST.open || !ST.d) return;
  if (event.what === 'alert')
    toast(
      `Running low: ${event.items
        .slice(0, 3)
        .map(({ name }) => name)
        .join(', ')}`,
      'warn',
    );
  if (event.what === 'live') {
    const withLive = (order: OrderView): OrderView =>
      order.id === event.order ? { ...order, live: { ...order.live, [event.plate]: event.live } } : order;
    ST.d = { ...shop(), board: shop().board.map(withLive) };
    ST.away &&= withLive(ST.away);
    own.redraw();
  }
  if (event.what === 'changed') {
    if ('auto' in event && event.auto && event.status === PRINTED)
      toast(`Everything is printed: the order moved to ${STEPS[PRINTED].word}.`);
    reloadSoon();
  }
});
