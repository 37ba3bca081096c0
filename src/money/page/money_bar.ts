import { el, type Drawn } from '../../base/page/draw.js';
import type { MoneySummary } from '../core/orders.js';

/** A bar with the shares of fees, costs and profit. At a loss, the part that no income covers is hatched. */
export function moneyBar({
  revenue,
  fees,
  costs,
  profit,
}: Pick<MoneySummary, 'revenue' | 'fees' | 'costs' | 'profit'>): Drawn {
  const whole = Math.max(revenue, fees + costs);
  const part = (look: string, amount: number) =>
    amount > 0 && el('i', { key: look, class: look, style: { width: `${(amount / whole) * 100}%` } });
  return el(
    'div.money-bar',
    { 'aria-hidden': 'true' },
    part('fees', fees),
    part('costs', costs),
    part('profit', profit),
    part('loss', -profit),
  );
}
