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

/** Making an order's print file, or sending it. */
export type Work =
  { is: 'busy'; line: string } | { is: 'done'; note: string } | { is: 'failed'; error: string };

/**
 * What the dialog shows. It stays while the dialog is closed, and ends with the page, but for what unsaved.ts keeps.
 * Forms keep only what was typed into them (`typed`): the rest is always the book's, also when an order takes filament
 * while a form is open.
 */
export const ST = {
  open: false,
  tab: 'overview' as ShopTab,
  d: null as ShopState | null,
  period: 'month' as Period,
  q: '',
  /** What the search finds beside the board. */
  older: [] as OrderView[],
  /** The order whose panel is open; `away` is that order while it isn't on the board. */
  order: null as string | null,
  away: null as OrderView | null,
  /** The card that the Tab key comes to. */
  card: null as string | null,
  /** Where cards were just put, until the book says so too. */
  moved: new Map<string, { to: OrderStatus }>(),
  tracking: new Map<string, string>(),
  work: new Map<string, Work>(),
  /** How far an orders file is; null while there is none. */
  importing: null as number | null,
  /** Work that Escape must not leave behind. */
  busy: 0,

  spool: null as { id: string | null; typed: Partial<Spool>; paid: number | null; error: string } | null,
  /** `id`: null for a product that is still to be saved. */
  product: null as { id: string | null; typed: ProductForm; error: string } | null,
  /** Forms that were left without saving, by the product's id; '' for a new one. */
  products: new Map<string, { id: string | null; typed: ProductForm; error: string }>(),
  settings: {} as Partial<ShopSettings>,
  fees: {} as { [T in keyof FeeTables]?: Partial<FeeTables[T]> },
};

export const own = {} as {
  office: OfficeApi;
  redraw: () => void;
  showLow: (items: number) => void;
  /** Draws the sheet that shows how far an import is. */
  sheet: (() => void) | null;
};

export const back = calls<MoneyCalls>('money');

/** The book as it was last read. Nothing that draws runs before there is one. */
export const shop = (): ShopState => ST.d!;

export const stepOf = ({ id, status }: OrderView): OrderStatus => ST.moved.get(id)?.to ?? status;

export function orderOf(id: string | null): OrderView | null {
  if (id === null) return null;
  return shop().board.find((order) => order.id === id) ?? (ST.away?.id === id ? ST.away : null);
}

export const printerOf = (order: OrderView | null): ShopPrinter | undefined =>
  printerIn(order, shop().printers);

/** A profit is only about right: an item has no product, or that one lacks filament or a part. */
export const costsMissing = (items: readonly { productId: string | null }[]): boolean =>
  items.some(
    ({ productId }) =>
      !shop().products.some(({ id, cost }) => id === productId && !lacksCosts(cost, shop().spools)),
  );

/** Tells why a call failed; a file window that was closed is no failure. */
export function worked<T extends object>(answer: Result<T>): answer is { ok: true } & T {
  if (!answer.ok && !answer.canceled) toast(answer.error || 'Something went wrong.', 'bad');
  return answer.ok;
}

let asked = 0;
let latest: Promise<void> = Promise.resolve();

/** Reads the book again and draws it. An answer that a later question has overtaken is left alone. */
export function reload(): Promise<void> {
  return (latest = load(++asked));
}

async function load(turn: number): Promise<void> {
  const answer = await attempt(back.state());
  const away = answer.ok ? await awayOrder(answer.board) : null;
  if (turn !== asked) return latest;
  if (!worked(answer)) return;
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

/** Why an order couldn't be made or sent is no news once that was mended, or it has gone on, as on another computer. */
function dropOldFailures(next: ShopState): void {
  const stateIn = (d: ShopState | null, id: string): string => {
    const order = d?.board.find((one) => one.id === id);
    // With the 3D file that a product was missing.
    const linked = order?.items.map(({ productId }) => [
      productId,
      d?.products.find((one) => one.id === productId)?.model,
    ]);
    return [order?.status, order?.codes, linked, order?.file?.plates.map((plate) => plate.id)].join();
  };
  for (const [id, { is }] of ST.work)
    if (is === 'failed' && stateIn(ST.d, id) !== stateIn(next, id)) ST.work.delete(id);
}

/** The open order, where it has left the board. */
async function awayOrder(board: readonly OrderView[]): Promise<OrderView | null> {
  const id = ST.order;
  if (!id || board.some((order) => order.id === id)) return null;
  const answer = await attempt(back.orders(id));
  return answer.ok ? (answer.orders.find((order) => order.id === id) ?? null) : ST.away;
}

/** A change of the book: says what was done, and shows the book as it is now. Null when it failed. */
export function change<T extends object>(
  call: Promise<Result<T>>,
  said?: string | ((answer: T) => string),
): Promise<({ ok: true } & T) | null> {
  const running = make(call, said).finally(() => changes.delete(running));
  changes.add(running);
  return running;
}

const changes = new Set<Promise<unknown>>();

/** What was just chosen, such as an order's printer, is in the book before something is done with it. */
export const settled = (): Promise<unknown> => Promise.allSettled(changes);

async function make<T extends object>(
  call: Promise<Result<T>>,
  said?: string | ((answer: T) => string),
): Promise<({ ok: true } & T) | null> {
  const answer = await attempt(call);
  if (!worked(answer)) {
    // What was refused must not look like the book's.
    own.redraw();
    return null;
  }
  const words = typeof said === 'function' ? said(answer) : said;
  if (words) toast(words);
  await reload();
  return answer;
}

/** Work during which Escape leaves the dialog open. */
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
