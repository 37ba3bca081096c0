import { dayKey } from '../../../base/core/dates.js';
import { fields, list } from '../../../base/core/read.js';
import { attempt } from '../../../base/page/attempt.js';
import { h } from '../../../base/page/dom.js';
import { draw, el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { fieldOf, moneyOf, numberOf } from '../../../base/page/kit/form.js';
import { news } from '../../../base/page/kit/news.js';
import { keep, kept } from '../../../base/page/kept.js';
import type { OrderForm, OrderView } from '../../core/channels.js';
import { r2, SOURCES } from '../../core/moneycalc.js';
import { MOST_WORDS, type OrderItem } from '../../core/orders.js';
import { countedAs } from '../../core/other_currency.js';
import {
  askAboutDate,
  askAboutDuplicate,
  askAboutPrices,
  itemsOf,
  repriced,
  type SaleRow,
} from './sale_items.js';
import { formProps, submitButton } from '../form_props.js';
import { openSheet } from '../sheet.js';
import { back, orderOf, own, reload, shop } from '../state.js';
import { toast } from '../toast.js';

/**
 * The storage key for a new sale that isn't saved yet. It may have many items, so a reload of the page mustn't lose
 * it.
 */
const STORAGE_KEY = 'pelmora.sale';

/** Opens the form for a new sale, or for changing `order`. */
export function openSale(order?: OrderView): void {
  const { products, settings } = shop();
  const { currency } = settings;
  const currencyNote = order && countedAs(order, settings);
  // `shop().today` may be yesterday, if My shop was left open overnight.
  const today = dayKey();
  const first = products[0];
  let nextKey = 0;
  const newRow = (row: Omit<SaleRow, 'key'>): SaleRow => ({ ...row, key: nextKey++ });
  const isUsual = (item: OrderItem) =>
    order?.source === 'manual' && repriced({ ...item, usual: true }, products).total === item.total;
  let rows = order
    ? order.items.map((item) => newRow({ ...item, usual: isUsual(item) }))
    : [
        newRow({
          name: first?.name ?? '',
          qty: 1,
          total: first?.price ?? 0,
          productId: first?.id ?? null,
          usual: true,
        }),
      ];
  /** Only changed fields are saved, because a printer or an import may change the order while the form is open. */
  const typed: OrderForm = {};
  let itemsChanged = !order;
  let lastSeen = order;
  let error = '';
  let isEdited = false;
  const stored = order ? {} : fields(kept(STORAGE_KEY));
  const isRestored = 'rows' in stored;
  if (isRestored) {
    rows = (list(stored.rows) as SaleRow[]).map(newRow);
    Object.assign(typed, stored.typed);
    isEdited = true;
  }

  const { onsubmit } = formProps(save);
  const body = h('form.sale-form#saleForm', { onsubmit });
  const foot = h('div.kept');
  const markEdited = () => {
    isEdited = true;
    if (!order) keep(STORAGE_KEY, { rows, typed: { date: today, ...typed } });
  };
  const set = (change: OrderForm) => {
    Object.assign(typed, change);
    markEdited();
  };
  const setRow = (row: SaleRow, change: Partial<SaleRow>) => {
    Object.assign(row, change);
    itemsChanged = true;
    markEdited();
    show();
  };

  function show(): void {
    draw(
      body,
      isRestored &&
        el(
          'p.notice',
          "Here is what you typed last time. If this sale is on the board already, don't add it again.",
        ),
      currencyNote && el('p.hint', currencyNote),
      el(
        'div.sale-fields',
        choice('Sold on', Object.entries(SOURCES), typed.source ?? order?.source ?? 'manual', (source) =>
          set({ source: source as OrderForm['source'] }),
        ),
        text('Date', 'date', order?.date ?? today, { type: 'date', required: true }),
        text('Order number (optional)', 'ref', order?.ref, { maxlength: 64 }),
        text('Buyer (optional)', 'buyer', order?.buyer, { maxlength: 80 }),
      ),
      el('h3', 'What they bought'),
      el('ul.sale-items', rows.map(itemRow)),
      el(
        'div',
        press('Add another item', () => {
          rows = [...rows, newRow({ name: '', qty: 1, total: 0, productId: null, usual: true })];
          itemsChanged = true;
          show();
        }),
      ),
      el(
        'div.sale-fields',
        amount('Shipping they paid', 'shipping'),
        amount('Sales tax collected', 'tax'),
        amount('Discount', 'discount'),
        moneyOf({
          currency,
          label: 'Fees you paid (leave empty to estimate)',
          value: typed.feesOverride !== undefined ? typed.feesOverride : (order?.feesOverride ?? null),
          onvalue: (feesOverride) => set({ feesOverride }),
        }),
      ),
      fieldOf(
        'Note (paste personalization codes here)',
        el('textarea', {
          rows: 2,
          maxlength: MOST_WORDS,
          value: typed.note ?? order?.note ?? '',
          oninput: ({ target }: Event) => {
            set({ note: (target as HTMLTextAreaElement).value });
            show();
          },
        }),
      ),
    );
    draw(
      foot,
      news(error, 'bad'),
      // The button is outside the form. Naming the form makes it the one that Enter presses.
      submitButton(order ? 'Save order' : 'Add the order', 'primary', {
        id: 'mnySaveSale',
        form: 'saleForm',
      }),
    );
  }

  function text(
    label: string,
    key: 'date' | 'ref' | 'buyer',
    saved = '',
    more: Record<string, unknown> = {},
  ): Drawn {
    const oninput = ({ target }: Event) => {
      set({ [key]: (target as HTMLInputElement).value });
      show();
    };
    return fieldOf(label, el('input', { autocomplete: 'off', value: typed[key] ?? saved, oninput, ...more }));
  }

  const amount = (label: string, key: 'shipping' | 'tax' | 'discount'): Drawn =>
    moneyOf({
      currency,
      label,
      value: typed[key] ?? (key === 'discount' ? order?.money.discount : order?.[key]) ?? 0,
      onvalue: (value) => set({ [key]: value ?? 0 }),
      ...(key === 'discount' && { whole: rows.reduce((sum, { total }) => sum + total, 0) }),
    });

  function itemRow(row: SaleRow): Drawn {
    const pick = (id: string) => {
      const product = products.find((one) => one.id === id);
      row.productId = product?.id ?? null;
      setRow(row, { name: product?.name ?? row.name, ...repriced(row, products) });
    };
    // The product may have been removed since the order was saved.
    const productId = products.find(({ id }) => id === row.productId)?.id ?? '';
    return el(
      'li',
      { key: row.key },
      el(
        'div.sale-name',
        choice(
          'Product',
          [
            ['', 'Something else (type its name)'],
            ...products.map(({ id, name }) => [id, name] as [string, string]),
          ],
          productId,
          pick,
        ),
        productId === '' &&
          el('input.input', {
            key: 'name',
            maxlength: 200,
            placeholder: 'Item name',
            'aria-label': 'Item name',
            value: row.name,
            oninput: ({ target }: Event) => setRow(row, { name: (target as HTMLInputElement).value }),
          }),
      ),
      numberOf({
        label: 'How many',
        value: row.qty,
        min: 1,
        max: 10_000,
        decimals: 0,
        onvalue: (qty) => {
          row.qty = Math.max(1, Math.round(qty ?? 1));
          // The typed number means pieces to make, so canceled ones are no longer subtracted from it.
          row.canceled = 0;
          setRow(row, row.usual ? repriced(row, products) : {});
        },
      }),
      moneyOf({
        currency,
        label: 'Price paid (all of them)',
        value: r2(row.total),
        onvalue: (total) => setRow(row, { total: total ?? 0, usual: false }),
      }),
      rows.length > 1 &&
        press(
          'Remove',
          () => {
            rows = rows.filter((one) => one !== row);
            itemsChanged = true;
            markEdited();
            show();
          },
          'quiet small remove',
          { 'aria-label': 'Remove this item' },
        ),
    );
  }

  /**
   * Whether a field that the seller has edited was also changed elsewhere since the form was opened. Each such change
   * is reported only once, so the seller can still save after the warning.
   */
  function wasChangedElsewhere(): boolean {
    const [before, now] = [lastSeen, orderOf(order?.id ?? null)];
    lastSeen = now ?? lastSeen;
    const keys = [...Object.keys(typed), ...(itemsChanged ? ['items'] : [])];
    const valuesOf = (one: object) => JSON.stringify(keys.map((key) => Reflect.get(one, key) as unknown));
    return Boolean(before && now) && valuesOf(before!) !== valuesOf(now!);
  }

  async function save(): Promise<void> {
    const items = itemsOf(rows, products);
    error = items.length === 0 ? 'Add at least one item.' : '';
    if (!error && !(await askAboutPrices(items))) error = 'Type the price paid, then save.';
    if (!error && !(await askAboutDate(typed.date))) error = 'Correct the date, then save.';
    if (order && !orderOf(order.id)) error = 'This order was removed meanwhile. Close this, and add it anew.';
    if (!error && wasChangedElsewhere())
      error =
        'This was changed meanwhile. Save again to keep what you typed, or close this to see the order.';
    if (error) return show();
    const isNumberChanged = typed.ref !== undefined || typed.source !== undefined;
    if (
      isNumberChanged &&
      !(await askAboutDuplicate({ source: order?.source, ref: order?.ref, ...typed }, order?.id))
    )
      return;
    const answer = await attempt(
      back.order_save({
        ...(order && { id: order.id }),
        // If the form was opened before midnight, the sale keeps the date that the form shows.
        ...(!order && today !== dayKey() && { date: today }),
        ...typed,
        ...(itemsChanged && { items }),
      }),
    );
    if (!answer.ok) {
      error = answer.error || 'Something went wrong. Try again.';
      return show();
    }
    close();
    toast(order ? 'Order saved.' : 'Order added to the board.');
    await reload();
  }

  show();
  const close = openSheet({
    id: 'shopSale',
    title: order ? 'Edit order' : 'Add an order',
    body,
    foot,
    onclose() {
      if (!order) keep(STORAGE_KEY, null);
      own.redraw();
    },
    mayLeave: async () =>
      !isEdited ||
      own.office.confirm({
        title: 'Leave without saving?',
        text: 'What you typed for this order would be lost.',
        yes: 'Leave',
      }),
  });
}

function choice(
  label: string,
  options: [value: string, words: string][],
  value: string,
  onpick: (value: string) => unknown,
): Drawn {
  return fieldOf(
    label,
    el(
      'select',
      { value, onchange: ({ target }: Event) => void onpick((target as HTMLSelectElement).value) },
      options.map(([id, words]) => el('option', { key: id, value: id }, words)),
    ),
  );
}
