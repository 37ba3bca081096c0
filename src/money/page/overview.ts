import { listed } from '../../base/core/listed.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { segments } from '../../base/page/kit/choose.js';
import { press } from '../../base/page/kit/drawn.js';
import { card } from '../../base/page/kit/places.js';
import { atMost, money, r2 } from '../core/moneycalc.js';
import { mixedSums } from '../core/other_currency.js';
import { PRINTED, STEPS, type MoneySummary, type ProductNumbers } from '../core/orders.js';
import { pickOrders } from './orders/import_sheet.js';
import { moneyBar } from './money_bar.js';
import { openOrder } from './orders/open_order.js';
import { newProduct } from './products/products.js';
import { openSale } from './orders/sale_sheet.js';
import { sign, type Sign } from './signs.js';
import { back, change, costsMissing, shop, show, ST, type Period } from './state.js';
import { newSpool } from './stock/spool_form.js';
import { count } from './words.js';

const PERIODS: { id: Period; label: string }[] = [
  { id: 'month', label: 'This month' },
  { id: 'lastMonth', label: 'Last month' },
  { id: 'year', label: 'This year' },
  { id: 'all', label: 'All time' },
];

export function overviewTab(): Drawn {
  const { spools, products, orderCount, reports } = shop();
  const report = reports[ST.period];
  return el(
    'div.shelf.stack.shop-overview',
    spools.length + products.length + orderCount === 0 && startHere(),
    moneyCard(report),
    el('div.shop-pair', perProduct(report), goodToKnow(report)),
  );
}

function moneyCard(report: MoneySummary): Drawn {
  const { sales, items, revenue, fees, costs, profit, unmatched, unmatchedOrders, twice, tax, foreign } =
    report;
  const sold = report.perProduct.filter(({ qty }) => qty > 0).map(({ id }) => ({ productId: id }));
  const isRough = unmatched > 0 || costsMissing(sold);
  const percent = `${Math.round((profit / revenue) * 100)}% of money in`;
  const percentNote = atMost(percent, isRough) + (isRough ? ': some costs are missing' : ', before postage');
  const profitNote = isRough && costs === 0 ? "before its costs, which aren't known yet" : percentNote;
  return card(
    {
      key: 'money',
      title: 'Money',
      beside: segments('Period', PERIODS, ST.period, (period) => show({ period }), { look: 'short' }),
    },
    el(
      'dl.shop-sum',
      tile('Sales', sales.toLocaleString('en-US'), count(items, 'piece'), 'sales'),
      tile('Money in', money(revenue), 'items + shipping, after discounts'),
      tile('Marketplace fees', money(fees), 'estimated from your fee tables', 'fees'),
      tile('Costs', money(costs), 'filament, power, parts, packaging', 'costs'),
      tile('Profit', money(profit), revenue === 0 ? '' : profitNote, profit < 0 ? 'profit loss' : 'profit'),
    ),
    moneyBar(report),
    el(
      'div.shop-after-sum',
      el(
        'div.grow',
        unmatched > 0 &&
          el(
            'p',
            unmatched === 1
              ? "1 piece isn't linked to a product, so its costs aren't counted. "
              : `${unmatched} pieces aren't linked to a product, so their costs aren't counted. `,
            el(
              'button.link',
              { type: 'button', 'data-id': 'unmatched', onclick: () => openOrder(unmatchedOrders[0]!) },
              'Open the order and pick the product.',
            ),
          ),
        twice
          .slice(0, 3)
          .map(({ id, ref }) =>
            el(
              'p',
              { key: id },
              `Order #${ref} is here from the marketplace and once more typed by hand. If it's one sale, it counts twice. `,
              el(
                'button.link',
                { type: 'button', onclick: () => openOrder(id) },
                'Open the typed one to remove it.',
              ),
            ),
          ),
        mixedSums(foreign, report.currency).map((line) => el('p', { key: line }, line)),
        tax > 0 && el('p.hint', `Sales tax (not your money, not counted above): ${listed(taxesOf(report))}.`),
      ),
      el('div.row', moneyButtons()),
    ),
  );
}

const taxesOf = ({ tax, taxByHand }: MoneySummary): string[] => [
  ...(tax > taxByHand ? [`${money(tax - taxByHand)} collected by the marketplaces`] : []),
  ...(taxByHand > 0
    ? [`${money(taxByHand)} on sales typed by hand, which you have to hand on if you collected it yourself`]
    : []),
];

function tile(label: string, value: string, about: string, look = ''): Drawn {
  return el(
    'div',
    { key: label, class: look },
    el('dt', label),
    el('dd', el('b.num', value), el('small', about)),
  );
}

/**
 * The buttons below the sums. The highlighted one is the likely next step: importing orders in a new shop, and saving
 * the accountant's file later on.
 */
function moneyButtons(): Drawn {
  const hasOrders = shop().orderCount > 0;
  const byHand = press('Add a sale by hand', () => openSale(), '', { key: 'hand' });
  const bringIn = press('Import orders from Etsy or TikTok', pickOrders, hasOrders ? '' : 'primary', {
    key: 'import',
  });
  const save = press('Save for my accountant (CSV)', saveForAccountant, hasOrders ? 'primary' : '', {
    key: 'csv',
  });
  return hasOrders ? [byHand, bringIn, save] : [save, byHand, bringIn];
}

function saveForAccountant(): Promise<unknown> {
  const { from, to } = shop().reports[ST.period];
  return change(back.export(from, to), ({ rows, name }) => `Saved ${count(rows, 'order')} to ${name}.`);
}

const profitText = ({ id }: ProductNumbers, profit: number): string =>
  atMost(money(profit), costsMissing([{ productId: id }]));

/**
 * Returns the difference between the table and the totals above it: items without a product, and shipping that the
 * buyers paid for free items.
 */
function restOfSales({ perProduct: lines, items, revenue, profit }: MoneySummary): ProductNumbers {
  const rest = (whole: number, key: 'qty' | 'revenue' | 'profit') =>
    r2(whole - lines.reduce((sum, line) => sum + line[key], 0));
  return {
    id: '',
    name: 'Everything else',
    qty: rest(items, 'qty'),
    revenue: rest(revenue, 'revenue'),
    profit: rest(profit, 'profit'),
  };
}

function perProduct(report: MoneySummary): Drawn {
  const products = report.perProduct.filter(({ qty }) => qty > 0);
  const rest = restOfSales(report);
  const sold =
    products.length > 0 && (rest.qty || rest.revenue || rest.profit) ? [...products, rest] : products;
  const highest = Math.max(...sold.map(({ revenue }) => revenue), 0.01);
  const width = (amount: number) => ({ width: `${(Math.max(0, amount) / highest) * 100}%` });
  return card(
    { key: 'products', title: 'Per product' },
    sold.length === 0
      ? el('p.hint', 'No sales of your products in this period yet.')
      : el(
          'table.table.shop-products',
          el(
            'thead',
            el(
              'tr',
              el('th', 'Product'),
              el('th.num', 'Sold'),
              el('th.num', 'Money in'),
              el('th.bar', { 'aria-hidden': 'true' }),
              el('th.num', 'Profit ', el('small', 'before postage')),
              el('th.num', 'Profit per piece'),
            ),
          ),
          el(
            'tbody',
            sold.map((line) => {
              const { id, name, qty, revenue, profit } = line;
              return el(
                'tr',
                { key: id },
                el('td', el('b', name)),
                el('td.num', qty),
                el('td.num', money(revenue)),
                el(
                  'td.bar',
                  { 'aria-hidden': 'true' },
                  el(
                    'span',
                    { style: width(revenue) },
                    el('i', {
                      style: {
                        width: `${revenue > 0 ? Math.max(0, Math.min(100, (profit / revenue) * 100)) : 0}%`,
                      },
                    }),
                  ),
                ),
                el(
                  'td.num',
                  el('b', { class: profit < 0 ? 'money-bad' : 'money-good' }, profitText(line, profit)),
                ),
                el('td.num', qty > 0 && profitText(line, profit / qty)),
              );
            }),
          ),
        ),
  );
}

function goodToKnow({ topProducts: [best], slowProducts }: MoneySummary): Drawn {
  const { low, reports } = shop();
  // Counts open orders from all time, because orders from last month may still be open.
  const { open } = reports.all;
  const unsold = slowProducts.filter(({ qty }) => qty === 0).map(({ name }) => name);
  const line = (picture: Sign, title: string, words: string) =>
    el('li', { key: title }, sign(picture), el('span', el('b', title), ' ', words));
  return card(
    { key: 'know', title: 'Good to know' },
    el(
      'ul.shop-facts',
      best &&
        line(
          'star',
          'Best earner:',
          `${best.name}, ${profitText(best, best.profit)} profit before postage from ${best.qty} sold.`,
        ),
      unsold.length > 0 && line('moon', 'Not selling in this period:', `${unsold.join(', ')}.`),
      open > 0 && line('printer', 'Still to finish:', `${count(open, 'order')} on the board.`),
      low.length > 0 &&
        line(
          'spool',
          'Running low:',
          `${low
            .slice(0, 5)
            .map(({ name }) => name)
            .join(', ')}.`,
        ),
    ),
    low.length === 0 && el('p.hint', 'Nothing is running low.'),
  );
}

function startHere(): Drawn {
  const step = (picture: Sign, title: string, about: string, label: string, go: () => unknown) =>
    el('li', { key: title }, sign(picture, 3), el('b', title), el('p.hint', about), press(label, go));
  return card(
    { key: 'start', title: 'Start here: four small steps' },
    el(
      'ol.shop-start',
      step(
        'spool',
        '1. Add your filament',
        'Each spool: material, color, how many grams are left and what it cost. Pelmora takes off what each order uses.',
        'Add a spool',
        newSpool,
      ),
      step(
        'model',
        '2. Add what you sell',
        'A product says what one piece uses: grams of each color, print time, parts and packaging. Then every sale shows its real profit.',
        'Add a product',
        newProduct,
      ),
      step(
        'sheet',
        '3. Bring in your orders',
        'Download your orders from Etsy (Orders and Order Items) or TikTok Shop (choose CSV in its Export window) and pick the file here. Or add a sale by hand.',
        'Import orders',
        pickOrders,
      ),
      step(
        'truck',
        '4. Print, pack and ship',
        `Move each order across the board. ${STEPS[PRINTED].word} takes the filament, parts and packaging from your stock.`,
        'Open the board',
        () => show({ tab: 'orders' }),
      ),
    ),
  );
}
