import { lessRefund, r2 } from '../../core/moneycalc.js';
import { MOST_WORDS } from '../../core/orders.js';
import { NOTE_PARTS, type ImportedOrder, type Row, type RowReader } from './rows.js';
import { spoiltAmount, unsure } from './spoilt.js';

interface Line {
  item: ImportedOrder['items'][number];
  /**
   * The seller may have joined several files into one. An order's lines have the same number if they come from the
   * same file.
   */
  file: number;
  cancelled: boolean;
  refund: number;
  shipping: number;
  taxes: number;
  delivery: number;
  goods: number | null;
}

/** Everything that the lines of one order tell about it. */
interface Whole {
  order: ImportedOrder;
  lines: Line[];
  amount: number | null;
  shipped: boolean;
  spoilt: boolean;
}

/**
 * Reads TikTok's orders file. It has a row for each product of an order. Amounts of the whole order are repeated in
 * every row, or shared out to them.
 */
export function tiktok(): RowReader {
  const wholes = new Map<string, Whole>();
  let file = 0;
  let before: { ref: string; columns: Row['columns'] } | undefined;

  return {
    take(row, _known, ref, date) {
      const item = itemOf(row);
      if (typeof item === 'string') return item;
      const whole = wholes.get(ref) ?? start(row, ref, date);
      wholes.set(ref, whole);
      const { order } = whole;
      const [cancelled, refund] = [isCancelled(row), Math.abs(row.amount('orderrefundamount') ?? 0)];
      whole.shipped ||= isShipped(row);
      // In one file, the lines of an order follow each other. So this line may come from another file if it doesn't
      // follow its order's last line, or if those lines already add up to what was paid.
      const isNext = before?.ref !== ref || before.columns !== row.columns;
      if (isNext || (item.goods && !item.line.canceled && isWhole(whole, file))) file++;
      before = { ref, columns: row.columns };
      const again = whole.lines.find((line) => line.file < file && isSame(line.item, item.line));
      if (again) {
        again.file = file;
        again.cancelled ||= cancelled;
        again.refund = Math.max(again.refund, refund);
        again.item.canceled = Math.max(again.item.canceled ?? 0, item.line.canceled);
        order.shippedOn ??= row.date('shippedtime');
        order.tracking ||= row.mark(60, 'trackingid');
        return order;
      }
      const line = { ...item.line, codes: [] };
      order.items.push(line);
      order.discount = r2((order.discount ?? 0) + item.discount);

      whole.lines.push({
        item: line,
        file,
        cancelled,
        refund,
        shipping: row.amount(...SHIPPING) ?? 0,
        taxes: row.amount('taxes') ?? 0,
        delivery: row.amount('retaildeliveryfee') ?? 0,
        goods: item.goods,
      });
      whole.spoilt ||= OF_ORDER.some((name) => row.spoilt(name));
      whole.amount ??= row.amount('orderamount');
      return order;
    },
    end() {
      const settled = [...wholes.values()].map(settle);
      const wrong = settled.filter((adds) => !adds).length;
      const taxed = [...wholes.values()].filter(
        ({ lines, order }) => refundIn(lines) > 0 && order.status !== 'cancelled' && order.tax,
      ).length;
      return [
        ...unsure([...wholes.values()].filter(({ spoilt }) => spoilt).length),
        ...mismatch(wrong),
        ...refundedTax(taxed),
      ];
    },
  };
}

const isSame = (a: Line['item'], b: Omit<Line['item'], 'codes'>): boolean =>
  a.name === b.name && a.listingId === b.listingId && a.variations === b.variations;
const refundIn = (lines: readonly Line[]): number => r2(lines.reduce((sum, { refund }) => sum + refund, 0));

const SHIPPING = ['shippingfeeafterdiscount', 'shippingfee', 'originalshippingfee'];
const OF_ORDER = [...SHIPPING, 'taxes', 'retaildeliveryfee', 'skusellerdiscount', 'orderrefundamount'];

function mismatch(orders: number): string[] {
  if (orders === 0) return [];
  const [which, them] = orders === 1 ? ['1 order', 'it'] : [`${orders} orders`, 'them'];
  return [
    `For ${which}, the items, shipping and tax don't add up to TikTok's "Order Amount". Check ${them} in Seller Center.`,
  ];
}

function refundedTax(orders: number): string[] {
  if (orders === 0) return [];
  return [
    `${orders === 1 ? '1 order' : `${orders} orders`} with sales tax ${orders === 1 ? 'was' : 'were'} partly refunded. TikTok's file doesn't say how much of that was tax, so all of it is taken off your money in. For your taxes, use the amounts in Seller Center.`,
  ];
}

function itemOf(row: Row) {
  const qty = row.pieces('quantity');
  const price = row.amount('skuunitoriginalprice');
  const after = row.amount('skusubtotalafterdiscount');
  const before =
    row.amount('skusubtotalbeforediscount') ??
    (price !== null && row.spoilt('skusubtotalbeforediscount') ? r2(price * qty) : null);
  const spoilt = ['skusubtotalbeforediscount', 'skusubtotalafterdiscount', 'skuunitoriginalprice'].find(
    (name) => row.spoilt(name),
  );
  if (before === null && after === null && price === null && spoilt) return spoiltAmount(row.raw(spoilt));
  const total = before ?? after ?? r2((price ?? 0) * qty);
  return {
    line: {
      name: row.text(200, 'productname') || 'Item',
      sku: row.mark(64, 'sellersku'),
      listingId: row.mark(24, 'skuid'),
      variations: row.text(MOST_WORDS, 'variation'),
      qty,
      unit: price ?? r2(total / qty),
      total,
      canceled: isCancelled(row) ? qty : Math.min(qty, row.amount('skuquantityofreturn') ?? 0),
    },
    goods: after,
    // TikTok pays for its own discounts, so only the seller's counts.
    discount: before === null ? 0 : Math.abs(row.amount('skusellerdiscount') ?? 0),
  };
}

function start(row: Row, ref: string, date: string): Whole {
  const order: ImportedOrder = {
    source: 'tiktok',
    ref,
    date,
    buyer: row.text(80, 'buyerusername', 'recipient'),
    items: [],
    currency: currencyOf(row),
    status: 'new',
    shippedOn: row.date('shippedtime'),
    tracking: row.mark(60, 'trackingid'),
    note: [row.lines(MOST_WORDS, 'buyermessage'), row.lines(MOST_WORDS, 'sellernote')]
      .filter((note) => note !== '')
      .join(NOTE_PARTS)
      .slice(0, MOST_WORDS),
    codes: [],
  };
  return { order, lines: [], amount: null, shipped: false, spoilt: false };
}

/** In some countries' files, the currency is only in front of the amounts. */
function currencyOf(row: Row): string {
  const inAmount = /^\s*([A-Z]{3})\s*[\d.,-]/.exec(row.raw('orderamount', 'skuunitoriginalprice'));
  return row.text(3, 'currency').toUpperCase() || (inAmount?.[1] ?? '');
}

// The status is written in the seller's language, so the times are checked, too.
function isCancelled(row: Row): boolean {
  const type = row.text(60, 'cancelationreturntype', 'cancellationreturntype');
  if (/cancel/i.test(`${row.text(40, 'orderstatus')} ${row.text(60, 'ordersubstatus')}`)) return true;
  const back = row.amount('skuquantityofreturn') ?? 0;
  const isPart = back > 0 && back < row.pieces('quantity');
  return !isPart && (row.raw('cancelledtime') !== '' || (/cancel/i.test(type) && !isShipped(row)));
}
function isShipped(row: Row): boolean {
  return (
    row.raw('shippedtime', 'deliveredtime') !== '' ||
    /shipped|delivered|completed|in transit/i.test(row.text(40, 'orderstatus'))
  );
}

/** Returns the amounts of the whole order. `adds`: whether they add up to what TikTok says was paid. */
function amountsOf({ lines, amount }: Whole) {
  const goods = lines.every((line) => line.goods !== null)
    ? lines.reduce((sum, line) => sum + line.goods!, 0)
    : null;
  const read = (repeated: boolean) => {
    const total = (field: 'shipping' | 'taxes' | 'delivery') => {
      const once = repeated && lines.every((line) => line[field] === lines[0]![field]);
      return once ? lines[0]![field] : r2(lines.reduce((sum, line) => sum + line[field], 0));
    };
    return { shipping: total('shipping'), tax: r2(total('taxes') + total('delivery')) };
  };
  const fits = ({ shipping, tax }: { shipping: number; tax: number }) =>
    amount === null || goods === null || Math.abs(goods + shipping + tax - amount) < 0.02;
  const [once, split] = [read(true), read(false)];
  const money = !fits(once) && fits(split) ? split : once;
  return { goods, money, adds: fits(money) };
}

/**
 * Whether the lines of this file already add up to what was paid. That can't be known if a piece was canceled, because
 * the amount may include it or not.
 */
function isWhole(whole: Whole, file: number): boolean {
  const { goods, adds } = amountsOf(whole);
  const isTold = whole.lines.every((line) => line.file === file && !line.item.canceled);
  return isTold && whole.amount !== null && goods !== null && adds;
}

/** Sets the order's amounts and status. Returns false if the amounts don't add up to what TikTok says was paid. */
function settle(whole: Whole): boolean {
  const { order, lines, amount, shipped, spoilt } = whole;
  const refund = refundIn(lines);
  const { goods, money, adds } = amountsOf(whole);
  const paid = amount ?? (goods === null ? null : r2(goods + money.shipping + money.tax));
  const isRefundedFully = refund > 0 && paid !== null && refund >= paid - 0.01;
  order.status =
    lines.every(({ cancelled }) => cancelled) || isRefundedFully ? 'cancelled' : shipped ? 'shipped' : 'new';
  // No piece of a canceled order is marked as canceled. If the seller reopens the order, all its pieces are wanted.
  if (order.status === 'cancelled') for (const item of order.items) item.canceled = 0;
  const items = order.items.reduce((sum, item) => sum + item.total, 0);
  const { discount, shipping } = lessRefund(
    items,
    { discount: order.discount ?? 0, shipping: money.shipping, giftWrap: 0 },
    isRefundedFully ? 0 : refund,
  );
  if (!spoilt)
    Object.assign(order, { discount, shipping, tax: money.tax, refunded: isRefundedFully ? 0 : refund });
  return adds;
}
