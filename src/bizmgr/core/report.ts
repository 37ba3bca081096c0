import { atMost } from '../../money/core/moneycalc.js';
import { mixedSums } from '../../money/core/other_currency.js';
import { normSummary, type ItemNumbers, type WeekNumbers } from './shop_data.js';
import { cash, fin, plural } from './values.js';

export interface WeekReport {
  ok: true;
  /** Whether My shop's numbers could be read. */
  money: boolean;
  range: string;
  text: string;
  totals?: WeekNumbers['totals'];
  items?: ItemNumbers[];
  makeMore?: ItemNumbers[];
  drop?: ItemNumbers[];
  slow?: ItemNumbers[];
}

/** Writes the weekly report from the shop's own numbers. A number that can't be read is shown as "-". */
export function weekReport(
  raw: unknown,
  o: { fromText?: string; toText?: string; jobsDone?: number } = {},
): WeekReport {
  const range = `${o.fromText ?? ''}${o.toText ? ` to ${o.toText}` : ''}`.trim();
  const heading = `Weekly report${range ? ` (${range})` : ''}`;
  const done = Math.max(0, Math.round(fin(o.jobsDone) ?? 0));
  const jobsLine = `The Business Manager ran ${plural(done, 'job')} for you this week.`;
  const text = (...lines: string[]) => lines.join('\n');

  if (raw == null)
    return {
      ok: true,
      money: false,
      range,
      text: text(
        heading,
        '',
        'Add your orders in Tools › My shop to see profit here: sales, costs and profit per item, and what to make more of.',
        '',
        jobsLine,
      ),
    };
  const week = normSummary(raw);
  if (!week)
    return {
      ok: true,
      money: false,
      range,
      text: text('Weekly report', '', "My shop's numbers couldn't be read this week."),
    };

  const { totals, items, currency = 'USD', foreign = {}, isRough } = week;
  const price = (amount: number | null) => cash(amount, currency);
  const earned = ({ profit, isRough }: { profit: number | null; isRough?: boolean }) =>
    atMost(price(profit), isRough);
  const sold = items.filter((item) => item.sold! > 0);
  const slow = items.filter((item) => item.sold === 0).slice(0, 5);
  const found = { ok: true as const, money: true, range, totals, items };
  if (!(totals.orders! > 0) && !sold.length)
    return {
      ...found,
      makeMore: [],
      drop: [],
      slow,
      text: text(
        heading,
        '',
        'No sales this week yet.',
        "When you sell something, add the order in Tools › My shop (or import your Etsy or TikTok Shop orders file) and next Monday's report shows sales and profit per item.",
        ...(slow.length ? ['', 'Your products:', ...slow.map((item) => `- ${item.name}`)] : []),
        '',
        jobsLine,
      ),
    };

  const makeMore = sold
    .filter((item) => item.profit! > 0 && item.sold! >= 2)
    .toSorted((a, b) => b.profit! - a.profit! || b.sold! - a.sold!)
    .slice(0, 3);
  const noProfit = (item: ItemNumbers) => item.profit !== null && item.profit <= 0;
  const drop = items
    .filter((item) =>
      noProfit(item) ? item.sold! > 0 : item.each! > 0 && item.revenue && item.profit! < item.revenue / 10,
    )
    .slice(0, 3);
  return {
    ...found,
    makeMore,
    drop,
    slow,
    text: text(
      heading,
      '',
      `Orders: ${totals.orders ?? '-'} · Sales: ${price(totals.revenue)} · Fees: ${price(totals.fees)} · Costs: ${price(totals.costs)} · Profit: ${earned({ ...totals, isRough })}`,
      ...(items.length ? ['', 'Profit per item:'] : []),
      ...items
        .slice(0, 20)
        .map(
          (item) =>
            `- ${item.name}: ${item.sold ?? '-'} sold, profit ${earned(item)}${item.each === null ? '' : ` (${price(item.each)} each)`}`,
        ),
      '',
      'Make more of:',
      ...(makeMore.length
        ? makeMore.map((item) => `- ${item.name} (${earned(item)} profit from ${item.sold} sold)`)
        : ['- Nothing stands out yet. Two or more sales with a profit puts an item here.']),
      '',
      'Think about dropping or repricing:',
      ...(drop.length
        ? drop.map((item) => `- ${item.name}: ${noProfit(item) ? 'no profit' : 'under 10% profit'} this week`)
        : ['- Nothing: every item that sold made a profit.']),
      ...(slow.length ? ['', 'No sales this week:', ...slow.map((item) => `- ${item.name}`)] : []),
      '',
      jobsLine,
      ...(isRough ? ['"At most": some costs are missing in My shop, such as filament.'] : []),
      ...mixedSums(foreign, currency),
      'Numbers come from My shop, profit before postage. Check them before you change prices.',
    ),
  };
}
