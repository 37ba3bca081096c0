import { codeColors } from '../../personalize/back/api.js';
import { printers } from '../../printer/back/api.js';
import { ONE_ROLL } from '../../printer/core/tables.js';
import type { Plate, ShopBook, ShopOrder } from '../core/book.js';
import type { PieceFilament } from '../core/channels.js';
import { colorsOfItem, filamentOf } from '../core/item_filament.js';
import { stockInUse, nameKeyIn } from '../core/recipe_stock.js';
import { wantedIn, type StockKind, type StockLine } from '../core/orders.js';
import { printerOf, withMaterials } from '../core/plates.js';
import { countsOf, piecesInSets, type MadePiece, type SoldItem, type SoldOrder } from '../core/counts.js';
import { finishingOf, thousandths, stockUsedByPlates } from '../core/stock_entries.js';

type Order = SoldOrder & { items: readonly SoldItem[] };

const sumOf = (lines: readonly StockLine[]): number => lines.reduce((sum, { amount }) => sum + amount, 0);

/** Returns the same stock with one line for each roll, part or box. */
function joined(lines: readonly StockLine[]): StockLine[] {
  const byId = new Map<string, StockLine>();
  for (const line of lines)
    byId.set(line.id, { ...line, amount: line.amount + (byId.get(line.id)?.amount ?? 0) });
  return [...byId.values()];
}

/**
 * Returns the stock that the order's items need by their products' recipes. A set of several pieces needs only one
 * box.
 */
export const needs = (book: ShopBook, order: Order): StockLine[] =>
  needsByRecipe(book, order).filter((line) => isInStock(book, line));

const isInStock = (book: ShopBook, { kind, id }: StockLine): boolean =>
  book[kind].some((item) => item.id === id);

/** Returns what `needs` returns, and also stock that was removed and not replaced. */
function needsByRecipe(book: ShopBook, order: Order): StockLine[] {
  const lines: StockLine[] = [];
  const add = (kind: StockKind, usual: string, amount: number) => {
    if (amount > 0) lines.push({ kind, id: stockInUse(book, kind, usual) ?? usual, amount });
  };
  for (const item of order.items) {
    const { printed, fitted, packed } = countsOf(order, item).now;
    const recipe = book.products.find(({ id }) => id === item.productId)?.recipe;
    for (const { spool, grams } of filamentOf(order, item, book, codeColors()))
      add('spools', spool, grams * printed);
    for (const part of recipe?.parts ?? []) add('parts', part.id, part.qty * fitted);
    for (const box of recipe?.packaging ?? []) add('packaging', box.id, box.qty * packed);
  }
  return joined(lines);
}

/**
 * Returns pieces of the order's print file as if they were the order's items. The order itself may have been changed
 * since the file was made.
 */
function itemsInFile({ products }: ShopBook, { items }: ShopOrder, pieces: MadePiece[] = []): SoldItem[] {
  if (pieces.length === 0) return items;
  return pieces.flatMap(({ name, productId, count, code }): SoldItem[] => {
    const item =
      items.find(({ codes }) => code !== null && codes.includes(code)) ??
      items.find((one) => one.name === name);
    const isInBook = products.some(({ id }) => id === productId);
    // If the piece had no product when the file was made, or its product was removed, the item's current product
    // counts. It also does for a piece with a code: that one wasn't made from the product's own 3D file, so its product
    // may have been corrected since.
    const current = (code !== null && item?.productId) || (isInBook ? productId : item?.productId);
    // The order may have several items of this product, in different colors.
    const ofProduct = wantedIn(items).filter((one) => current && one.productId === current);
    if (code !== null) {
      const { variations } = ofProduct.find(({ codes }) => codes.includes(code)) ?? ofProduct[0] ?? {};
      return [{ productId: current ?? null, name, variations, qty: count, codes: [code] }];
    }
    const sold = ofProduct.reduce((sum, { qty }) => sum + qty, 0);
    // If there are more pieces than items, these may be sets of several sizes, such as "Set of 4" and "Set of 2".
    const sets = count > sold ? piecesInSets(ofProduct, [count]) : undefined;
    return ofProduct.length > 0
      ? ofProduct.map(({ variations, qty }, i) => ({
          productId: current,
          variations,
          qty: sets?.[i] ?? (count * qty) / sold,
        }))
      : [{ productId: current ?? null, qty: count }];
  });
}

/**
 * Whether the order's printer can't change filament, although the seller has one that can. If all their printers are of
 * this kind, they have added a filament changer themselves. `isShared`: another computer may have other printers.
 */
function hasOneRoll(order: ShopOrder, isShared: boolean): boolean {
  const all = printers()?.list() ?? [];
  const hasOthers = isShared || !all.every(({ model }) => ONE_ROLL.includes(model));
  return hasOthers && ONE_ROLL.includes(printerOf(order, all)?.model ?? '');
}

/**
 * Returns what these pieces are printed in. A piece whose filament isn't known gets that of the others. `isShared`:
 * whether the shop syncs with other computers.
 */
export function filamentsOf(
  book: ShopBook,
  order: ShopOrder,
  pieces: readonly MadePiece[],
  isShared: boolean,
): PieceFilament[] {
  const found = withMaterials(pieces, book).flatMap(({ material, ...made }, piece) => {
    const sold = itemsInFile(book, order, [made]).map((item) => ({
      piece,
      material,
      color: colorsOfItem(item, book, codeColors()),
      count: item.qty,
    }));
    const ordered = wantedIn(order.items).filter(({ productId }) => productId === made.productId);
    const isWhole = made.count >= ordered.reduce((sum, { qty }) => sum + qty, 0);
    if (isWhole && sold.every(({ count }) => Number.isInteger(count))) return sold;
    // Only some of the pieces that were sold are printed, and it isn't known in which colors.
    const color = [...new Set(sold.map((one) => one.color))].join(' or ');
    return { piece, material, color, count: made.count };
  });
  if (book.settings.changesFilament && !hasOneRoll(order, isShared))
    return found.map(({ color, ...one }) => {
      const spool = book.spools.find((each) => each.color === color && each.material === one.material);
      return { ...one, color: '', hex: spool?.hex };
    });
  const usual = (wanted: string) => found.find(({ material, color }) => color && material === wanted)?.color;
  return found.map((one) => ({ ...one, color: one.color || (usual(one.material) ?? '') }));
}

/**
 * Returns the filament that printing one plate takes. The slicer's grams say how much it is. Without them, all plates
 * of one color take the same. The recipes' total is more accurate than the slicer's, so a plate never takes more than
 * the other plates have left of that total.
 */
export function needsOfPlate(
  book: ShopBook,
  order: ShopOrder,
  { id: plateId, material, color, grams, extra }: Plate,
): StockLine[] {
  const plates = order.file!.plates.filter((plate) => !plate.extra);
  const pieces = itemsInFile(book, order, order.file!.madeFor?.pieces).map((item) => ({
    item,
    color: colorsOfItem(item, book, codeColors()),
  }));
  // A color may have changed since the file was made, e.g. because its roll was renamed. The plates without pieces of
  // their color share the pieces without a plate of theirs, so that none is taken from stock twice.
  const matched = (name?: string) =>
    [pieces, plates].every((all) => all.some((one) => one.color === name)) ? name : null;
  const items = pieces.flatMap((piece) => (matched(piece.color) === matched(color) ? piece.item : []));
  const needed = needs(book, { items }).filter(({ kind }) => kind === 'spools');
  const filamentOfPlate = (wanted: string) => {
    const ofMaterial = needed.filter(({ id }) =>
      book.spools.some((spool) => spool.id === id && spool.material === wanted),
    );
    return ofMaterial.length > 0 ? ofMaterial : needed;
  };
  const filament = filamentOfPlate(material);
  const total = sumOf(filament);
  // Only a sliced plate surely has a material. So plates are alike if they take the same filament.
  const alike = plates.filter(
    (plate) =>
      matched(plate.color) === matched(color) &&
      filamentOfPlate(plate.material).some((line) => filament.includes(line)),
  );
  const others = extra ? [] : alike.filter(({ id }) => id !== plateId);
  const used = stockUsedByPlates({ ...order, file: { plates: others } });
  const unprinted = split(book, filament, used).map(({ missing }) => missing);
  const left = sumOf(unprinted);
  const part = Math.min(grams ?? total / (alike.length || 1), left) / (left || 1);
  const lines = unprinted.map((line) => ({ ...line, amount: line.amount * part }));
  return fromTakenStock(book, order, lines);
}

/**
 * Returns the stock that finishing an order takes: what its recipes need, minus the filament that its prints used. If
 * they used more than the recipes need, nothing returns to stock.
 */
export function needsToFinish(book: ShopBook, order: ShopOrder): StockLine[] {
  const needed = split(book, needsByRecipe(book, order), stockUsedByPlates(order));
  const unprinted = needed.map(({ missing }) => missing);
  return fromTakenStock(book, order, unprinted)
    .map((line) => ({ ...line, amount: thousandths(line.amount) }))
    .filter(({ amount }) => amount > 0);
}

/**
 * Returns what an order needs, but from the rolls and boxes that finishing it took before, even if they were used up or
 * removed since. Only what it needs beyond that comes from the stock in use. Otherwise a finished order would take its
 * filament again from a new roll, whenever something about it changes.
 */
const fromTakenStock = (book: ShopBook, order: ShopOrder, needed: readonly StockLine[]): StockLine[] =>
  joined(
    split(book, needed, finishingOf(order) ?? []).flatMap(({ missing, taken }) =>
      isInStock(book, missing) ? [missing, ...taken] : taken,
    ),
  );

/**
 * Splits each line of what an order needs into what it has `taken` from stock already, and what is `missing`. All rolls
 * of the same filament count together, because the order may have used an earlier roll.
 */
function split(
  book: ShopBook,
  needed: readonly StockLine[],
  used: readonly StockLine[],
): { missing: StockLine; taken: StockLine[] }[] {
  const keyOf = ({ kind, id }: StockLine) => nameKeyIn(book, kind, id);
  const left = joined(used);
  return needed.map((line) => {
    const taken: StockLine[] = [];
    let { amount } = line;
    const ofName = left.filter((one) => keyOf(one) === keyOf(line));
    for (const one of ofName.toSorted((a, b) => Number(b.id === line.id) - Number(a.id === line.id))) {
      const part = Math.max(0, Math.min(amount, one.amount));
      one.amount -= part;
      amount -= part;
      taken.push({ ...one, amount: part });
    }
    return { missing: { ...line, amount }, taken };
  });
}
