import { draw, el, type Drawn } from '../draw.js';
import { button } from './controls.js';
import { panels, segments, sideList, tabs } from './choose.js';
import { dialog, hide, openOver } from './dialog.js';
import { press } from './drawn.js';
import { fieldOf, focusWrong, moneyOf, numberOf, switchOf, tickOf } from './form.js';
import { announce, done, news, nothing } from './news.js';
import { card, sidePanel, steps } from './places.js';

const TABS = [
  { id: 'overview', label: 'Overview' },
  { id: 'orders', label: 'Orders', count: 2 },
  { id: 'products', label: 'Products', count: 3, look: 'warn' },
] as const;
const PERIODS = [
  { id: 'month', label: 'This month' },
  { id: 'year', label: 'This year' },
] as const;

interface Product {
  id: string;
  name: string;
  price: number | null;
  grams: number | null;
  printed: boolean;
}

/** An example of a large dialog with tabs, such as My shop. It is drawn again every second, as if events came in. */
export function exampleShop(): HTMLElement {
  const layer = dialog({
    id: 'kitShop',
    title: 'A screen with tabs',
    about: 'A list and its form, a panel at the side, a sheet over it.',
    size: 'full',
    beside: button('Import', () => openOver(sheet)),
    close: hide,
    body: null,
  });
  const sheet = dialog({
    id: 'kitSheet',
    title: 'A sheet over it',
    size: 'sheet',
    close: hide,
    body: 'Closing it gives the focus back.',
    foot: button('Import 14 orders', () => (sheet.hidden = true), 'primary'),
  });
  const body = layer.querySelector('.modal-body')!;
  const products: Product[] = ['Photo moon lamp', 'Flexi dragon', 'Name keychain'].map((name, i) => ({
    id: `p${i}`,
    name,
    price: 39 - i * 10,
    grams: 124,
    printed: i === 0,
  }));
  let tab: (typeof TABS)[number]['id'] = 'overview';
  let period: (typeof PERIODS)[number]['id'] = 'month';
  let product = products[0]!;
  let order = '';
  let made = '';
  let refused = false;

  function show(): void {
    const choose = (id: typeof tab) => {
      tab = id;
      show();
    };
    draw(
      body,
      tabs('Shop', TABS, tab, choose, { id: 'kitShopTabs' }),
      panels('kitShopTabs', tab, { overview, orders, products: productsPart }),
    );
  }

  const overview = (): Drawn =>
    el(
      'div.shelf.stack',
      card(
        {
          title: 'Money',
          beside: segments(
            'Period',
            PERIODS,
            period,
            (id) => {
              period = id;
              show();
            },
            { look: 'short' },
          ),
        },
        steps('The way', [
          { label: 'Your product', state: 'done' },
          { label: 'Numbers', state: 'now' },
          { label: 'Your listing', state: 'later' },
        ]),
      ),
      card(
        { title: "Today's plan", about: 'Comes every day at 8:00 AM.', look: 'warn' },
        steps('How to', [{ label: 'Open your shop' }, { label: 'Copy the numbers', about: '30 days' }], {
          down: true,
        }),
      ),
      el('div', press('Make the file', makeIt)),
      done(made, el('p', 'In your Documents.')),
    );

  function makeIt(): void {
    made = made ? '' : 'Your files are ready';
    show();
  }

  const orders = (): Drawn => [
    el(
      'ul.shelf.stack',
      ['#511480', '#655102'].map((id) =>
        el(
          'li.card.row',
          { key: id },
          el('b.grow', id),
          press('Open', () => openOrder(id), 'small', { 'data-id': id }),
        ),
      ),
      nothing('No more orders.', 'Bring them in from your shop.'),
    ),
    order !== '' &&
      sidePanel({
        key: order,
        title: `Order ${order}`,
        about: 'Dec 10, 2026',
        onclose: () => openOrder(''),
        content: press('Next step', () => announce('Moved to Printing.'), 'primary'),
      }),
  ];

  function openOrder(id: string): void {
    order = id;
    show();
  }

  function productsPart(): Drawn {
    const pick = (id: string) => {
      product = products.find((item) => item.id === id)!;
      refused = false;
      show();
    };
    const items = products.map(({ id, name, price }) => ({
      id,
      label: name,
      about: `sells for $${price ?? '–'}`,
    }));
    return el(
      'div.beside-list',
      el(
        'div.list-side',
        press('Add a product', () => {}),
        sideList('Products', items, product.id, pick),
      ),
      productForm(product),
    );
  }

  function productForm(edited: Product): Drawn {
    const set = (change: Partial<Product>) => {
      Object.assign(edited, change);
      show();
    };
    const save = (event: Event) => {
      event.preventDefault();
      refused = edited.price === null;
      show();
      focusWrong(event.currentTarget as Element);
    };
    return el(
      'form.shelf.stack',
      { key: edited.id, novalidate: true, onsubmit: save },
      fieldOf('Name', el('input', { value: edited.name }), 'Without oninput: what you type stays.'),
      el(
        'div.fields',
        moneyOf({
          label: 'Usual price',
          value: edited.price,
          onvalue: (price) => set({ price }),
          error: refused && edited.price === null ? 'Type what it sells for.' : '',
        }),
        numberOf({ label: 'Filament', value: edited.grams, unit: 'g', onvalue: (grams) => set({ grams }) }),
      ),
      switchOf('Print it yourself', edited.printed, (printed) => set({ printed })),
      tickOf('Remember for next time', true, () => {}),
      news(refused && edited.price === null ? 'One field is missing.' : '', 'bad'),
      el(
        'div',
        press('Save product', () => {}, 'primary', { type: 'submit' }),
      ),
    );
  }

  show();
  setInterval(() => layer.hidden || show(), 1000);
  return layer;
}
