import { el, type Drawn } from '../../../base/page/draw.js';
import { tickOf } from '../../../base/page/kit/form.js';
import type { OrderView } from '../../core/channels.js';
import { COST_PARTS, COSTS, money } from '../../core/moneycalc.js';
import { wantedIn } from '../../core/orders.js';
import { countedAs } from '../../core/other_currency.js';
import { moneyBar } from '../money_bar.js';
import { back, change, costsMissing, shop } from '../state.js';

export function moneyPart(order: OrderView): Drawn {
  const { id, source, offsite, items, shipping, giftWrap, money: sums } = order;
  const currencyNote = countedAs(order, shop().settings);
  const { discount, revenue, feeLines, costParts, profit, tax } = sums;
  const row = (label: string, amount: string, look = '', key = label) =>
    el('div', { key, class: look }, el('dt', label), el('dd.num', amount));
  const minus = (amount: number) => `−${money(amount)}`;
  return [
    currencyNote && el('p.hint', { key: 'currency' }, currencyNote),
    el(
      'dl.order-money',
      { key: 'sum' },
      row('Items', money(items.reduce((sum, { total }) => sum + total, 0))),
      discount > 0 && row('Discounts', minus(discount)),
      row('Shipping charged', money(shipping)),
      giftWrap > 0 && row('Gift wrap', money(giftWrap)),
      row('Money in', money(revenue), 'sum'),
      feeLines.map(({ label, amount, actual }, i) =>
        row(`${label}${actual ? '' : ' (estimate)'}`, minus(amount), 'fees', `fee${i}`),
      ),
      COST_PARTS.filter((part) => costParts[part] !== 0).map((part) =>
        row(COSTS[part].word, minus(costParts[part]), 'costs'),
      ),
    ),
    el('div', { key: 'bar' }, moneyBar(sums)),
    el(
      'dl.order-money',
      { key: 'profit' },
      row(
        `Profit${shipping > 0 ? ' before postage' : ''}${costsMissing(wantedIn(items)) ? ' (some costs missing)' : ''}`,
        money(profit),
        `sum ${profit < 0 ? 'money-bad' : 'money-good'}`,
        'profit',
      ),
    ),
    tax > 0 &&
      el('p.hint', { key: 'tax' }, `Sales tax ${money(tax)} was collected for the state, not counted.`),
    source === 'etsy' &&
      tickOf(
        'This sale came from an Etsy Offsite Ad',
        offsite,
        (on) => void change(back.order_save({ id, offsite: on })),
      ),
  ];
}
