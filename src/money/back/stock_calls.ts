import type { Handlers } from '../../base/core/channels.js';
import { dayKey } from '../../base/core/dates.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields } from '../../base/core/read.js';
import type { GoneStock, Recipe, ShopBook, Spool, StockItem } from '../core/book.js';
import type { MoneyCalls } from '../core/channels.js';
import { FEE_DEFAULTS } from '../core/fees.js';
import { stockInUse, leftOf, nameKeyOf, recipeToday } from '../core/recipe_stock.js';
import { STOCK_KINDS, type StockKind } from '../core/orders.js';
import { thousandths, withMore } from '../core/stock_entries.js';
import { CAP, cleanFees, cleanSettings, cleanSpool, cleanThing, PREFIX } from './records.js';
import type { Shop } from './shop.js';
import { lowStock } from './stock.js';
import { newId } from './values.js';

type Calls = Pick<
  MoneyCalls,
  'low' | 'settings' | 'fees' | 'fees_reset' | 'stock_save' | 'stock_remove' | 'stock_add'
>;

export function stockCalls(shop: Shop): Handlers<Calls> {
  const TABLES = Object.keys(FEE_DEFAULTS) as (keyof typeof FEE_DEFAULTS)[];

  return {
    low: () => ({ ok: true, low: lowStock(shop.book) }),

    settings(patch) {
      const settings = cleanSettings({ ...shop.book.settings, ...fields(patch) });
      shop.change({ ...shop.book, settings });
      return { ok: true, settings };
    },

    fees(patch) {
      const tables = TABLES.map((name) => [
        name,
        { ...shop.book.fees[name], ...fields(fields(patch)[name]) },
      ]);
      const fees = cleanFees(Object.fromEntries(tables));
      shop.change({ ...shop.book, fees });
      return { ok: true, fees };
    },

    fees_reset(table) {
      shop.store.check();
      if (!TABLES.includes(table as (typeof TABLES)[number])) throw new PlainError('Unknown fee table.');
      const fees = cleanFees({ ...shop.book.fees, [table as string]: null });
      shop.change({ ...shop.book, fees });
      return { ok: true, fees };
    },

    stock_save(kind, form) {
      shop.store.check();
      const { book } = shop;
      const of = stockKind(kind);
      const old = itemsOf(book, of).find(({ id }) => id === fields(form).id);
      const item = counted(clean(of, { ...old, ...fields(form) }), old);
      if (old) return save(of, { ...item, id: old.id });
      if (book[of].length >= CAP[of])
        throw new PlainError(`You can keep up to ${CAP[of]} of these. Remove an old one first.`);
      const added = { ...item, id: newId(PREFIX[of]) };
      shop.change({ ...book, [of]: [...book[of], added] });
      return { ok: true, item: added };
    },

    stock_remove(kind, id) {
      shop.store.check();
      const { book } = shop;
      const of = stockKind(kind);
      const item = itemsOf(book, of).find((one) => one.id === id);
      if (!item) return { ok: true, usedBy: [] };
      const next = {
        ...book,
        gone: [...book.gone.filter((one) => one.id !== id), asGone(dayKey(shop.now()), of, item)],
        [of]: itemsOf(book, of).filter((one) => one !== item),
      };
      const isLast = stockInUse(next, of, item.id) === undefined;
      const usedBy = book.products.filter(
        ({ recipe }) => isLast && takes(recipeToday(recipe, book), of, item.id),
      );
      shop.change(next);
      return { ok: true, usedBy: usedBy.slice(0, 5).map(({ name }) => name) };
    },

    stock_add(kind, id, amount) {
      shop.store.check();
      const of = stockKind(kind);
      const item = itemsOf(shop.book, of).find((one) => one.id === id);
      if (!item) throw new PlainError("That item isn't in your stock anymore.");
      const more = typeof amount === 'string' && amount.trim() !== '' ? Number(amount) : amount;
      if (typeof more !== 'number' || !(Math.abs(more) <= 1e6)) throw new PlainError('Type a number.');
      const refill = typed(item, more);
      const refills = { ...item.refills, [newId('re')]: refill };
      return save(of, clean(of, { ...withMore(item, refill), refills }));
    },
  };

  function save(kind: StockKind, item: Spool | StockItem): { ok: true; item: Spool | StockItem } {
    const items = itemsOf(shop.book, kind).map((one) => (one.id === item.id ? item : one));
    shop.change({ ...shop.book, [kind]: items });
    return { ok: true, item };
  }
}

function stockKind(kind: unknown): StockKind {
  if (!STOCK_KINDS.includes(kind as StockKind)) throw new PlainError('Unknown kind of stock.');
  return kind as StockKind;
}

function clean(kind: StockKind, value: unknown): Spool | StockItem {
  return kind === 'spools' ? cleanSpool(value) : cleanThing(value, kind);
}

function itemsOf(book: ShopBook, kind: StockKind): readonly (Spool | StockItem)[] {
  return book[kind];
}

const takes = (recipe: Recipe, kind: StockKind, id: string): boolean =>
  kind === 'spools'
    ? recipe.colors.some(({ spool }) => spool === id)
    : recipe[kind].some((line) => line.id === id);

const asGone = (on: string, kind: StockKind, item: Spool | StockItem): GoneStock => ({
  id: item.id,
  like: nameKeyOf(kind, item),
  ...('grams' in item && { material: item.material }),
  price: 'grams' in item ? item.costPerKg : item.unitCost,
  on,
});

/** Rounds an amount that the seller typed: filament to tenths of a gram, because nobody weighs it more accurately. */
function typed(item: Spool | StockItem, left: number): number {
  return 'grams' in item ? Math.round(left * 10) / 10 : thousandths(left);
}

function counted(item: Spool | StockItem, old: Spool | StockItem | undefined): Spool | StockItem {
  const left = leftOf(item);
  return old && leftOf(old) === left ? item : withMore(item, typed(item, left) - left);
}
