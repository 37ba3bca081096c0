import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { isOpen } from '../../money/core/orders.js';
import { printable } from '../../printer/page/api.js';
import { doubtsOf } from '../core/doubts.js';
import { keyOf, type OrderRow, type ReadyRow } from '../core/order_row.js';
import { makeFiles, openInSlicer, splitToFit } from './make.js';
import { piecePicture } from './preview.js';
import { own, ST, type MadeState } from './state.js';

const MOST_PICTURE = 8_000_000;

/**
 * Shows one order with its preview, the buyer's choices and buttons. `only`: no other row is ready to be made, so its
 * button is highlighted.
 */
export function orderRow(row: OrderRow, key: string, only = false): Drawn {
  if (!row.ok)
    return el(
      'div.order-row.cant',
      { key },
      el('b', "Can't use"),
      row.code && el('code.clip', row.code),
      el('span.grow', row.error),
    );
  const made = ST.made.get(keyOf(row));
  const { designName, offerTitle, code, flagged } = row;
  return el(
    'article.card.order-row',
    {
      key,
      class: flagged && made?.is !== 'made' ? 'warn' : '',
      'aria-label': `${designName} ${row.texts[0] ?? ''}`,
    },
    el('div.order-picture', pictureOf(row, made)),
    el(
      'div.grow',
      el('p', el('b', designName), ' ', el('span.hint', offerTitle)),
      code && el('code', code),
      el(
        'dl',
        // The design's name is already in the title.
        row.summary
          .filter(({ label }, i) => i > 0 || label !== 'Design')
          .map(({ label, value }, i) =>
            el('div', { key: i }, el('dt', label), el('dd', dotOf(row, label, value), value)),
          ),
      ),
      row.times &&
        el(
          'p.message.warn',
          `This piece seems to be wanted ${row.times} times. If it is, print its file ${row.times} times.`,
        ),
      made?.is !== 'made' && doubtsOf(row).map((doubt, i) => el('p.message.warn', { key: i }, doubt)),
    ),
    el('div.order-actions', actions(row, made, only)),
  );
}

function pictureOf(row: ReadyRow, made: MadeState | undefined): Drawn {
  const png = made?.is === 'made' ? made.preview : null;
  return png && png.length < MOST_PICTURE && /^[A-Za-z0-9+/=]+$/.test(png)
    ? el('img.piece', { src: `data:image/png;base64,${png}`, alt: 'The print file' })
    : piecePicture(row.preview);
}

/** A dot in the color that the buyer chose. */
function dotOf({ offerId, d }: ReadyRow, label: string, value: string): Drawn {
  const offer = ST.offers.find(({ id }) => id === offerId);
  if (!offer?.designs[d]?.colors.some((choice) => choice.label === label)) return null;
  const color = offer.palette.find(({ name, hex }) => name === value || hex === value);
  return color && el('i.color-dot', { style: { background: color.hex } });
}

/**
 * Buttons that open the orders with this code in My shop, where they are printed and packed. There may be several,
 * because two buyers who want the same piece have the same code.
 */
function shopOrders({ code }: ReadyRow): Drawn {
  const matching = ST.orders.filter(({ codes }) =>
    codes.some((one) => one.toUpperCase() === code.toUpperCase()),
  );
  const open = matching.filter(({ status }) => isOpen(status));
  return (open.length > 0 ? open : matching.slice(-1)).map(({ id, ref }) =>
    press(`Order ${ref} in My shop`.replace('  ', ' '), () => openOrder(id), 'quiet small', { key: id }),
  );
}

async function openOrder(id: string): Promise<void> {
  PLM_SELL.close();
  PLM_SHOP.state().order = id;
  await PLM_SHOP.open('orders');
}

function actions(row: ReadyRow, made: MadeState | undefined, only: boolean): Drawn {
  if (made?.is === 'making') return el('p.message.spinner', { role: 'status' }, made.line);
  if (made?.is === 'made') {
    const { files, error, busy, news } = made;
    const { plates = [], doubt } = files;
    const { stl } = plates[0] ?? files;
    const { over } = printable({ stl, plates }, own.redraw);
    if (busy) return el('p.message.spinner', { role: 'status' }, busy);
    return [
      el('span.tag.good', 'File made'),
      doubt && el('p.message.warn', { role: 'status' }, doubt),
      over && [
        el('p.message.warn', { role: 'status' }, `It's ${over} for your printer.`),
        press('Split to fit', () => splitToFit(row), 'small', { disabled: ST.making !== null }),
      ],
      stl && press('Open in my slicer', () => openInSlicer(row), 'small'),
      el(
        'div.row',
        stl && plates.length < 2 && press('Save STL', () => plm.studio.file(stl, 'save'), 'quiet small'),
        press('Show in folder', () => plm.studio.file(stl ?? files.blend, 'folder'), 'quiet small'),
      ),
      shopOrders(row),
      news && el('p.hint', { role: 'status' }, news),
      error && el('p.message.bad', { role: 'status' }, error),
    ];
  }
  return [
    press(
      row.flagged ? 'Make it anyway' : 'Make the file',
      () => void makeFiles([row]),
      only && !row.flagged ? 'primary' : '',
      {
        disabled: ST.making !== null,
      },
    ),
    made?.is === 'failed' && el('p.message.bad', { role: 'status' }, made.error),
  ];
}
