import type { Result } from '../../base/core/result.js';
import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import type { OfficeApi } from '../../office/core/context.js';
import type { ShopSettings, Spool } from '../core/book.js';
import type { MoneyCalls, OrderView, ProductForm, ShopPrinter, ShopState } from '../core/channels.js';
import type { FeeTables } from '../core/fees.js';
import { lacksCosts, setSymbol } from '../core/moneycalc.js';
import type { OrderStatus } from '../core/orders.js';
import { printerOf as printerIn } from '../core/plates.js';
import { toast } from './toast.js';

export type ShopTab = 'overview' | 'orders' | 'stock' | 'products' | 'settings';
export type Period = keyof ShopState['reports'];

/** The state of making an order's print file, or of sending it to a printer. */
export type Work =
  { is: 'busy'; line: string } | { is: 'done'; note: string } | { is: 'failed'; error: string };

/**
 * The state of My shop's dialog. It is kept while the dialog is closed, but not when the page closes. Only unsaved
 * products, settings and fees outlast the page, see `unsaved.ts`.
 *
 * A form's `typed` has only the fields that the owner has changed. The others always come from `d`, because an order
 * may use filament while a spool's form is open.
 *
 * My shop's own words, such as "plate", "piece" and "code", are explained at the top of `core/book.ts`.
 */
export const ST = {
  open: false,
  tab: 'overview' as ShopTab,
  /** The shop's data as last loaded. */
  d: null as ShopState | null,
  period: 'month' as Period,
  q: '',
  /** Orders that match the search but aren't on the board. */
  found: [] as OrderView[],
  /** The id of the order whose panel is open. `away` is that order if it isn't on the board. */
  order: null as string | null,
  away: null as OrderView | null,
  /** The id of the card that can be reached with the Tab key. */
  card: null as string | null,
  /** By order id: the step to which the order was just moved, until the loaded data has it too. */
  moved: new Map<string, { to: OrderStatus }>(),
  tracking: new Map<string, string>(),
  work: new Map<string, Work>(),
  /** Progress of reading an orders file, in percent. Null if no file is being read. */
  importing: null as number | null,
  /** How many tasks are running. Escape closes the dialog only if there are none. */
  busy: 0,

  spool: null as { id: string | null; typed: Partial<Spool>; paid: number | null; error: string } | null,
  /** `id` is null for a new product. */
  product: null as { id: string | null; typed: ProductForm; error: string } | null,
  /** Product forms with unsaved changes, by product id. The key for a new product is ''. */
  products: new Map<string, { id: string | null; typed: ProductForm; error: string }>(),
  settings: {} as Partial<ShopSettings>,
  fees: {} as { [T in keyof FeeTables]?: Partial<FeeTables[T]> },
};

export const own = {} as {
  office: OfficeApi;
  redraw: () => void;
  showLow: (items: number) => void;
  /** Redraws the import dialog while it is open. */
  sheet: (() => void) | null;
};

export const back = calls<MoneyCalls>('money');

/**
 * The shop's data as last loaded. Only call this in code that runs after the first load, such as everything that
 * draws a tab.
 */
export const shop = (): ShopState => ST.d!;

export const stepOf = ({ id, status }: OrderView): OrderStatus => ST.moved.get(id)?.to ?? status;

export function orderOf(id: string | null): OrderView | null {
  if (id === null) return null;
  return shop().board.find((order) => order.id === id) ?? (ST.away?.id === id ? ST.away : null);
}

export const printerOf = (order: OrderView | null): ShopPrinter | undefined =>
  printerIn(order, shop().printers);

/**
 * Whether the profit of these items is too high because costs are missing: an item has no product, or the product's
 * recipe lacks filament or a part.
 */
export const costsMissing = (items: readonly { productId: string | null }[]): boolean =>
  items.some(
    ({ productId }) =>
      !shop().products.some(({ id, cost }) => id === productId && !lacksCosts(cost, shop().spools)),
  );

/**
 * Whether a call succeeded. If it failed, a toast shows why. Closing a file dialog isn't an error, so it shows
 * nothing.
 */
export function succeeded<T extends object>(answer: Result<T>): answer is { ok: true } & T {
  if (!answer.ok && !answer.canceled) toast(answer.error || 'Something went wrong.', 'bad');
  return answer.ok;
}

let loadCount = 0;
let latestLoad: Promise<void> = Promise.resolve();

/** Loads the shop's data again and redraws. If another load starts meanwhile, the older answer is ignored. */
export function reload(): Promise<void> {
  return (latestLoad = load(++loadCount));
}

async function load(turn: number): Promise<void> {
  const answer = await attempt(back.state());
  const away = answer.ok ? await awayOrder(answer.board) : null;
  if (turn !== loadCount) return latestLoad;
  if (!succeeded(answer)) return;
  dropOldFailures(answer);
  ST.d = answer;
  setSymbol(answer.settings.currency);
  ST.away = away;
  if (!orderOf(ST.order)) ST.order = null;
  if (ST.product?.id && !answer.products.some(({ id }) => id === ST.product!.id)) ST.product = null;
  if (ST.spool?.id && !answer.spools.some(({ id }) => id === ST.spool!.id)) ST.spool = null;
  own.showLow(answer.low.length);
  own.redraw();
}

/**
 * Removes error messages from cards of orders that have changed. The cause may be fixed, or another computer may have
 * continued with the order.
 */
function dropOldFailures(next: ShopState): void {
  const summaryOf = (d: ShopState | null, id: string): string => {
    const order = d?.board.find((one) => one.id === id);
    // The reason may have been a product without a 3D file, so picking one also counts as a change.
    const models = order?.items.map(({ productId }) => [
      productId,
      d?.products.find((one) => one.id === productId)?.model,
    ]);
    return [order?.status, order?.codes, models, order?.file?.plates.map((plate) => plate.id)].join();
  };
  for (const [id, { is }] of ST.work)
    if (is === 'failed' && summaryOf(ST.d, id) !== summaryOf(next, id)) ST.work.delete(id);
}

/** Loads the open order if it isn't on the board anymore. */
async function awayOrder(board: readonly OrderView[]): Promise<OrderView | null> {
  const id = ST.order;
  if (!id || board.some((order) => order.id === id)) return null;
  const answer = await attempt(back.orders(id));
  return answer.ok ? (answer.orders.find((order) => order.id === id) ?? null) : ST.away;
}

/** Saves a change: shows `message` in a toast and loads the shop's data again. Returns null if it failed. */
export function change<T extends object>(
  call: Promise<Result<T>>,
  message?: string | ((answer: T) => string),
): Promise<({ ok: true } & T) | null> {
  const running = runChange(call, message).finally(() => changes.delete(running));
  changes.add(running);
  return running;
}

const changes = new Set<Promise<unknown>>();

/** Waits until all running changes are saved, such as a printer that was just picked. */
export const changesSaved = (): Promise<unknown> => Promise.allSettled(changes);

async function runChange<T extends object>(
  call: Promise<Result<T>>,
  message?: string | ((answer: T) => string),
): Promise<({ ok: true } & T) | null> {
  const answer = await attempt(call);
  if (!succeeded(answer)) {
    // Shows the saved value again instead of the rejected one.
    own.redraw();
    return null;
  }
  const text = typeof message === 'function' ? message(answer) : message;
  if (text) toast(text);
  await reload();
  return answer;
}

/** Runs `work`. Meanwhile, Escape doesn't close the dialog. */
export async function whileBusy<T>(work: () => Promise<T>): Promise<T> {
  ST.busy++;
  own.redraw();
  try {
    return await work();
  } finally {
    ST.busy--;
    own.redraw();
  }
}

export function show(change: Partial<typeof ST>): void {
  Object.assign(ST, change);
  own.redraw();
}
