import { el, type Drawn } from '../../../base/page/draw.js';
import type { Product } from '../../core/book.js';
import {
  COST_PARTS,
  COSTS,
  feesFor,
  lacksCosts,
  lacksFilament,
  money,
  partsInCents,
  pieceCost,
  r2,
  SOURCES,
  suggestPrice,
  type CostPart,
} from '../../core/moneycalc.js';
import { shop } from '../state.js';
import { duration } from '../words.js';

export function costPart({ recipe, price }: Pick<Product, 'recipe' | 'price'>): Drawn {
  const { settings, fees, spools } = shop();
  const piece = pieceCost(recipe, shop(), settings);
  const { grams, hours, missing } = piece;
  const total = r2(piece.total);
  const cost = partsInCents(piece, total);
  const labels: Partial<Record<CostPart, string>> = {
    material: `Filament (${Math.round(grams * 10) / 10} g)`,
    power: `Electricity (${duration(hours)})`,
    failure: `Failed prints allowance (${settings.failure}%)`,
  };
  const rows = COST_PARTS.filter((part) => labels[part] || piece[part] !== 0);
  const { transaction, processingPct, processingFixed, listing, convert, conversionPct } = fees.etsy;
  const fixedFee = listing + processingFixed;
  const suggestion = suggestPrice(
    total,
    transaction + processingPct + (convert ? conversionPct : 0),
    100,
    fixedFee,
  );
  const profitRow = (name: string, source: string) => {
    const feeTotal = feesFor({ source, items: price, qty: 1 }, fees).total;
    const profit = price - feeTotal - total;
    return el(
      'p.row',
      { key: source },
      el('span.grow', `On ${name} `, el('small', `(fees ≈ ${money(feeTotal)})`)),
      el('b.num', { class: profit < 0 ? 'money-bad' : 'money-good' }, money(profit)),
    );
  };
  return el(
    'aside.piece-cost',
    { 'aria-label': 'What one piece costs' },
    el('p', el('b', 'One piece costs you'), el('strong.num', { role: 'status' }, money(total))),
    el(
      'div.money-bar',
      { 'aria-hidden': 'true' },
      rows.map((part) => el('i', { key: part, class: part, style: { flexGrow: cost[part] } })),
    ),
    el(
      'dl.order-money',
      rows.map((part) =>
        el(
          'div',
          { key: part, class: part },
          el('dt', labels[part] ?? COSTS[part].word),
          el('dd.num', money(cost[part])),
        ),
      ),
      el('div.sum', { key: 'total' }, el('dt', 'Total per piece'), el('dd.num', money(total))),
    ),
    missing.length > 0 &&
      el('p.message.warn', { key: 'missing' }, 'Some lines point at stock you removed. Pick them again.'),
    lacksFilament(piece, spools) &&
      el(
        'p.message.warn',
        { key: 'none' },
        'No filament is counted yet, so a piece costs you more than this. Made without a printer? ',
        spools.length === 0
          ? 'Add its material under Parts and set the print time to 0.'
          : 'Add its material under Parts, set the print time to 0 and type your hands-on minutes.',
      ),
    !lacksCosts(piece, spools) &&
      el(
        'p.hint',
        { key: 'idea' },
        `Price idea: about ${money(suggestion)} on Etsy leaves you twice what one piece costs after Etsy's fees (${transaction}% + ${processingPct}% payment${convert ? ` + ${conversionPct}% conversion` : ''} + ${money(fixedFee)} for each sale).`,
      ),
    price > 0 &&
      el(
        'div.card.stack',
        { key: 'earns' },
        el('b', `At ${money(price)}, one piece earns you:`),
        Object.entries(SOURCES).map(([id, name]) => id !== 'manual' && profitRow(name, id)),
        el('p.hint', 'One piece, no shipping, from your fee tables.'),
      ),
  );
}
