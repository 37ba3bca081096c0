import type { Result } from '../../base/core/result.js';
import type { Size } from '../../models/core/model.js';
import type { MadeFor } from '../../money/core/book.js';
import type { ShopMonth } from './shop_facts.js';
import type { StockLine, TodayOrder, WeekNumbers } from './shop_data.js';

/** What the Business Manager's page asks of My shop. No answer holds anything about a buyer. */
export interface ManagerCalls {
  /** `money`: My shop is there. */
  status(): Result<{ money: boolean }>;
  /** The new orders, with the codes whose print files are still to be made, and the low stock. */
  today(): Result<{
    money: boolean;
    /** At most 50 of them, first those with a code; `count` is how many there are. */
    orders: TodayOrder[];
    count: number;
    lowStock: StockLine[];
    /** What sold this month and last month. */
    sales?: ShopMonth;
    /** What couldn't be read, in a sentence. */
    warn?: string;
  }>;
  /** The names of what sells best; none without My shop. */
  best(): Result<{ best: string[] }>;
  /** My shop as an agent gets it that is asked about it; empty while there is nothing to tell. */
  facts(question: string): Result<{ facts: string }>;
  /** The last seven full days. `unread`: there are numbers, but they can't be read. */
  week(): Result<{
    money: boolean;
    range: WeekRange;
    summary: WeekNumbers | null;
    unread?: boolean;
    warn?: string;
  }>;
  /**
   * The print file of an order's code, when it was made before and is still there. Refused when the order doesn't want
   * that code anymore.
   */
  madefile(order: string, code: string): Result<{ file: PieceFile | null }>;
  /**
   * The print file of one of the order's codes is made. Once all of a waiting order are, the answer holds the pieces of
   * its print file, how they are laid out, and `madeFor` for My shop's `order_file`. Only for orders that `today` gave out.
   */
  ordermade(
    order: string,
    code: string,
    file: PieceFile,
  ): Result<{
    pieces: OrderPiece[];
    layout?: { title: string; bed: Size | null };
    madeFor?: MadeFor;
    note?: string;
  }>;
  /** What the owner typed, as an AI may read it: buyers stay unnamed. */
  unnamed(text: string): Result<{ text: string }>;
  /** Which of the texts name a buyer of a new order. Words that are common in the shop come in small letters. */
  named(texts: string[]): Result<{ named: boolean[] }>;
}

export interface PieceFile {
  stl: string;
  /** The same with its colors. */
  colored: string | null;
}

export interface OrderPiece extends PieceFile {
  name: string;
  count: number;
  /** What it is printed of. */
  material: string;
}

export interface WeekRange {
  /** YYYY-MM-DD, both included. */
  from: string;
  to: string;
  /** "Oct 19" */
  fromText: string;
  toText: string;
}
