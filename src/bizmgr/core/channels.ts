import type { Result } from '../../base/core/result.js';
import type { StockLine, TodayOrder, WeekNumbers } from './shop_data.js';

/** What the Business Manager's page asks of My shop. No answer holds anything about a buyer. */
export interface ManagerCalls {
  /** `money`: My shop is there. */
  status(): Result<{ money: boolean }>;
  /** The new orders, with the codes whose print files are still to be made, and the low stock. */
  today(): Result<{
    money: boolean;
    /** At most 50 of them; `count` is how many there are. */
    orders: TodayOrder[];
    count: number;
    lowStock: StockLine[];
    /** What couldn't be read, in a sentence. */
    warn?: string;
  }>;
  /** The last seven full days. */
  week(): Result<{ money: boolean; range: WeekRange; summary: WeekNumbers | null; warn?: string }>;
  /**
   * The print file of one of the order's codes is made. Once all are, the order moves to "File ready". Only for orders
   * that `today` gave out.
   */
  ordermade(order: string, code: string): Result<{ moved: boolean; reason?: 'money' | 'board' | 'more' }>;
  /** Whether a text names a buyer of a new order. Words that are common in the shop come in small letters. */
  named(text: string): Result<{ named: boolean }>;
}

export interface WeekRange {
  /** YYYY-MM-DD, both included. */
  from: string;
  to: string;
  /** "Oct 19" */
  fromText: string;
  toText: string;
}
