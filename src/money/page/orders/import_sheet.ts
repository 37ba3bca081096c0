import { attempt } from '../../../base/page/attempt.js';
import { h } from '../../../base/page/dom.js';
import { draw, el, type Drawn } from '../../../base/page/draw.js';
import { press, running } from '../../../base/page/kit/drawn.js';
import { segments } from '../../../base/page/kit/choose.js';
import { card } from '../../../base/page/kit/places.js';
import type { ImportPreview } from '../../core/channels.js';
import { money } from '../../core/moneycalc.js';
import { namedOrders } from '../../core/orders.js';
import { openSheet } from '../sheet.js';
import { arrow } from '../signs.js';
import { back, costsMissing, own, reload, shop, ST, succeeded, whileBusy } from '../state.js';
import { toast } from '../toast.js';
import { count, fullDayOf } from '../words.js';

/** Lets the seller pick an orders file, and shows what importing it would change. */
export async function pickOrders(): Promise<void> {
  const answer = await whileBusy(() => attempt(back.import_pick()));
  ST.importing = null;
  own.redraw();
  if (!succeeded(answer)) return;
  if (!ST.open) await globalThis.PLM_SHOP.open('orders');
  openImport(answer);
}

function openImport(preview: ImportPreview): void {
  const { token, kindName, file, update, same, typedToo } = preview;
  const productOf = new Map<string, string>();
  let areSame = true;
  const body = h('div.stack.import');
  const foot = h('div.kept');

  function show(): void {
    const newCount = preview.fresh + (areSame ? 0 : typedToo.length);
    const knownCount = update + same + (areSame ? typedToo.length : 0);
    draw(
      body,
      tiles(preview, newCount, knownCount),
      notes(preview),
      typedToo.length > 0 &&
        sameSales(typedToo, areSame, (answer) => {
          areSame = answer;
          show();
        }),
      whichProducts(preview, productOf, show),
      sample(preview),
      skipped(preview),
    );
    draw(
      foot,
      ST.importing !== null &&
        el(
          'div.grow',
          running({ part: ST.importing / 100, line: 'Bringing the orders in…', clock: `${ST.importing}%` }),
        ),
      press(newCount > 0 ? `Import ${count(newCount, 'order')}` : 'Update the orders', commit, 'primary', {
        id: 'mnyImportGo',
        disabled: newCount + knownCount === 0,
      }),
    );
  }

  async function commit(): Promise<void> {
    const answer = await whileBusy(() =>
      attempt(back.import_commit(token, Object.fromEntries(productOf), areSame)),
    );
    ST.importing = null;
    if (!succeeded(answer)) return show();
    close();
    const { added, updated } = answer;
    ST.tab = 'orders';
    toast(`Imported: ${count(added, 'new order')}${updated > 0 ? `, ${updated} updated` : ''}.`);
    await reload();
  }

  own.sheet = show;
  show();
  const close = openSheet({
    id: 'shopImport',
    title: 'Import orders',
    about: `${kindName} · ${file}`,
    body,
    foot,
    onclose: () => {
      own.sheet = null;
      own.redraw();
    },
  });
}

function tiles({ skippedCount, codes }: ImportPreview, fresh: number, known: number): Drawn {
  const tile = (n: number, label: string, look = '') =>
    el('li.card', { key: label, class: look }, el('b.num', n.toLocaleString('en-US')), el('span', label));
  return el(
    'ul.import-tiles',
    tile(fresh, 'New orders', 'good'),
    tile(known, 'Already here (updated)'),
    tile(skippedCount, 'Rows skipped'),
    codes > 0 && tile(codes, 'Personalization codes'),
  );
}

function notes({ cancelled, range, warnings, missing }: ImportPreview): Drawn {
  const dates =
    range &&
    (range.from === range.to
      ? `Orders from ${fullDayOf(range.from)}.`
      : `Orders from ${fullDayOf(range.from)} to ${fullDayOf(range.to)}. If these dates look wrong, check the file's date format.`);
  const canceledNote =
    cancelled === 1
      ? "1 of the new orders was canceled: it's kept for your records but not counted."
      : cancelled > 1 &&
        `${cancelled} of the new orders were canceled: they're kept for your records but not counted.`;
  const [verb, them] = missing.length === 1 ? ["isn't", 'it'] : ["aren't", 'them'];
  return [
    el('p.hint', { key: 'dates' }, [dates, canceledNote].filter(Boolean).join(' ')),
    warnings.map((words, i) => el('p.notice', { key: `warning${i}` }, words)),
    missing.length > 0 &&
      el(
        'p.notice',
        { key: 'missing' },
        `${count(missing.length, 'order')} you imported from an Order Items file ${verb} in this Orders file. Etsy leaves canceled orders out, so check ${them} on Etsy: ${namedOrders(missing)}.`,
      ),
  ];
}

/**
 * Asks if sales typed by hand are the same as orders with the same numbers in the file. If a sale was counted twice,
 * the year's profit would be wrong.
 */
function sameSales(numbers: readonly string[], areSame: boolean, choose: (areSame: boolean) => void): Drawn {
  const [subject, they, them] =
    numbers.length === 1 ? ['A sale', 'Is it', 'it'] : [`${numbers.length} sales`, 'Are they', 'them'];
  return card(
    {
      key: 'same',
      title: `${they} the same?`,
      about: `${subject} that you typed by hand ${numbers.length === 1 ? 'has' : 'have'} the number of an order in this file: ${namedOrders(numbers)}.`,
    },
    segments(
      'The same?',
      [
        { id: 'one', label: `The same: count ${them} once` },
        { id: 'two', label: 'Not the same: keep both' },
      ],
      areSame ? 'one' : 'two',
      (chosen) => choose(chosen === 'one'),
    ),
  );
}

function whichProducts({ unmatched }: ImportPreview, links: Map<string, string>, show: () => void): Drawn {
  if (unmatched.length === 0) return null;
  const { products } = shop();
  const pick = (name: string, id: string) => {
    if (id) links.set(name, id);
    else links.delete(name);
    show();
  };
  return card(
    {
      key: 'which',
      title: 'Which of your products are these?',
      about:
        products.length > 0
          ? 'Pick the product for each one so its costs are counted. Pelmora remembers it for the next import.'
          : "You have no products yet, so costs can't be counted. Import now and link them later, or add your products first (Products).",
    },
    el(
      'ul.import-links',
      unmatched.map(({ name, qty }) =>
        el(
          'li',
          { key: name, class: links.has(name) ? 'linked' : '' },
          el('span', el('b', name), ' ', el('span.hint', `(${qty} sold)`)),
          products.length > 0 && [
            arrow('right'),
            el(
              'select.input',
              {
                'aria-label': `Product for ${name}`,
                value: links.get(name) ?? '',
                onchange: ({ target }: Event) => pick(name, (target as HTMLSelectElement).value),
              },
              el('option', { value: '' }, 'Not one of my products / skip'),
              products.map((product) => el('option', { key: product.id, value: product.id }, product.name)),
            ),
          ],
        ),
      ),
    ),
  );
}

function sample({ sample: orders }: ImportPreview): Drawn {
  if (orders.length === 0) return null;
  return el(
    'section',
    { key: 'sample' },
    el('h3', 'First new orders'),
    el(
      'table.table',
      el(
        'thead',
        el(
          'tr',
          el('th', 'Date'),
          el('th', 'Order'),
          el('th', 'Items'),
          el('th.num', 'Money in'),
          el('th.num', 'Profit ', el('small', 'before postage')),
        ),
      ),
      el(
        'tbody',
        orders.map(({ ref, date, items, status, money: { revenue, profit } }, i) =>
          el(
            'tr',
            { key: i },
            el('td', fullDayOf(date)),
            el('td', `#${ref}`),
            el('td', items.map(({ qty, name }) => `${qty} × ${name}`).join(', ')),
            status === 'cancelled'
              ? el('td.num.hint', { colspan: 2 }, 'Canceled')
              : [
                  el('td.num', { key: 'in' }, money(revenue)),
                  el(
                    'td.num',
                    { key: 'profit' },
                    el(
                      'b',
                      { class: profit < 0 ? 'money-bad' : 'money-good' },
                      `${costsMissing(items) ? '≈ ' : ''}${money(profit)}`,
                    ),
                  ),
                ],
          ),
        ),
      ),
    ),
  );
}

function skipped({ skipped: rows, skippedCount }: ImportPreview): Drawn {
  if (rows.length === 0) return null;
  return el(
    'details.fold',
    { key: 'skipped' },
    el('summary', `Why ${count(skippedCount, 'row')} ${skippedCount === 1 ? 'was' : 'were'} skipped`),
    el(
      'ul.hint',
      rows.slice(0, 20).map(({ line, reason }, i) => el('li', { key: i }, `Row ${line}: ${reason}`)),
    ),
  );
}
