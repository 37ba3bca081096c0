import type { Result } from '../../base/core/result.js';
import type { Size } from '../../models/core/model.js';
import type { MadeFor } from '../../money/core/book.js';
import type { PieceFilament } from '../../money/core/channels.js';
import type { ShopMonth } from './shop_facts.js';
import type { StockLine, TodayOrder, WeekNumbers } from './shop_data.js';

/** The data from My shop for the Business Manager's page. No answer contains details of buyers. */
export interface ManagerCalls {
  /** `money` is true if My shop is available. */
  status(): Result<{ money: boolean }>;
  /** Returns the new orders, with the codes whose print files aren't made yet, and the stock that runs low. */
  today(): Result<{
    money: boolean;
    /** At most 50 orders, those with a code first. `count` is the number of all new orders. */
    orders: TodayOrder[];
    count: number;
    lowStock: StockLine[];
    /** The sales of this month and last month. */
    sales?: ShopMonth;
    /** A message for the owner, if some data couldn't be read. */
    warn?: string;
  }>;
  /** Returns the names of the best-selling products, or none without My shop. */
  best(): Result<{ best: string[] }>;
  /** Returns the shop's numbers as text for an agent's prompt. Empty if My shop has no data yet. */
  facts(question: string): Result<{ facts: string }>;
  /** Returns the numbers of the last seven full days. `unread`: there are numbers, but they couldn't be read. */
  week(): Result<{
    money: boolean;
    range: WeekRange;
    summary: WeekNumbers | null;
    unread?: boolean;
    warn?: string;
  }>;
  /**
   * Returns the print file for an order's code, or null if it isn't made yet. Fails if the order doesn't need that
   * code anymore.
   */
  madefile(order: string, code: string): Result<{ file: PieceFile | null }>;
  /**
   * Call this when the print file for one of an order's codes is made. When that was the last one of a new order, the
   * answer contains the order's pieces, their layout, and `madeFor` for My shop's `order_file`. Fails for orders that
   * were never handed out by `today` or `madefile`.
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
  /** Removes buyers' names and codes from a text by the owner, so that it can be sent to an AI. */
  unnamed(text: string): Result<{ text: string }>;
  /**
   * Returns for each text whether it names a buyer of a new order. Common words must be in lower case, because words
   * with a capital are compared with first names.
   */
  named(texts: string[]): Result<{ named: boolean[] }>;
}

export interface PieceFile {
  stl: string;
  /** The same piece as a file with colors. */
  colored: string | null;
}

export interface OrderPiece extends PieceFile, Omit<PieceFilament, 'piece'> {
  name: string;
}

export interface WeekRange {
  /** YYYY-MM-DD, both included. */
  from: string;
  to: string;
  /** "Oct 19" */
  fromText: string;
  toText: string;
}
