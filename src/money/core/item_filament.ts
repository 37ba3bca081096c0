import { hexOf } from '../../personalize/core/named_colors.js';
import type { Recipe, ShopBook, Spool } from './book.js';
import type { SoldOrder } from './counts.js';
import type { StockLine } from './orders.js';
import { nameKeyIn, nameKeyOf, stockInUse } from './recipe_stock.js';
import { stockUsedBy } from './stock_entries.js';
import { chosenColorsIn, comparable, LETTERS } from './variations.js';

type Line = Recipe['colors'][number];

/** The colors of a piece, the main color first. Null where the buyer had no choice. */
export type Colors = readonly ({ name: string } | null)[];
/** Returns the colors that a buyer's code asks for. */
export type ColorsOf = (code: string) => Colors;

interface Item {
  productId?: string | null;
  name?: string;
  variations?: string;
  qty?: number;
  codes?: readonly string[];
}
interface Order {
  items?: readonly Item[];
  codes?: readonly string[];
  file?: SoldOrder['file'];
}

/**
 * Returns the filament that one piece of an item takes. A recipe names the spools for one of a product's colors. If
 * the buyer chose another color, the spool of that name and the same material takes its place: "Matte black" takes
 * the spool "Black".
 */
export function filamentOf(
  order: Order,
  item: Item,
  book: Pick<ShopBook, 'products' | 'spools' | 'gone'>,
  colorsOf: ColorsOf,
): Line[] {
  const recipe = book.products.find(({ id }) => id === item.productId)?.recipe.colors ?? [];
  if (recipe.length === 0) return [];
  const pieces = colorsOfPieces(order, item, colorsOf);
  const count = pieces.reduce((sum, piece) => sum + piece.count, 0);
  const grams = new Map<string, number>();
  const used = stockUsedBy(order);
  for (const piece of pieces) {
    const colors = byFilament(piece.colors, recipe, item);
    const single = colors.length < recipe.length ? singleColors(colors, book) : colors;
    for (const line of inColors(recipe, single, book, used))
      grams.set(line.spool, (grams.get(line.spool) ?? 0) + (line.grams * piece.count) / count);
  }
  return [...grams].map(([spool, ofPiece]) => ({ spool, grams: ofPiece }));
}

/** Returns the colors in the order of the recipe's filaments: if only the letters have one, that isn't the first. */
const byFilament = (colors: Colors, recipe: readonly Line[], { variations = '' }: Item): Colors =>
  recipe.length > 1 && colors.length === 1 && LETTERS.test(variations) ? [null, ...colors] : colors;

/** Splits "Black & gold" into two colors, unless there is a spool of that name. */
function singleColors(colors: Colors, { spools }: Pick<ShopBook, 'spools'>): Colors {
  const isSpool = (name: string) => spools.some(({ color }) => comparable(color) === comparable(name));
  return colors.flatMap((one) =>
    one && !isSpool(one.name) ? colorsIn(one.name).map((name) => ({ name })) : one,
  );
}

/** Returns the colors of an item's pieces, which the buyer chose in the listing or in the codes. */
export function colorsOfPieces(
  order: Order,
  item: Item,
  colorsOf: ColorsOf,
): { colors: Colors; count: number }[] {
  const inListing = chosenColorsIn(item.variations ?? '').map((name) => ({ name }));
  const pieces = codesFor(order, item).map(({ code, count }) => {
    const colors = colorsOf(code);
    return { colors: colors.some(Boolean) ? colors : inListing, count };
  });
  return pieces.length > 0 ? pieces : [{ colors: inListing, count: 1 }];
}

/**
 * Returns the colors that an item is printed in, the main color first, such as "Navy + White". These are the names of
 * spools. If there is no spool of a color, the buyer's own words for it are returned.
 */
export function colorsOfItem(
  item: Item,
  book: Pick<ShopBook, 'products' | 'spools' | 'gone'>,
  colorsOf: ColorsOf,
): string {
  const recipe = book.products.find(({ id }) => id === item.productId)?.recipe.colors ?? [];
  const usual = recipe
    .toSorted((a, b) => b.grams - a.grams)
    .map((line) => book.spools.find(({ id }) => id === stockInUse(book, 'spools', line.spool)));
  const chosen = colorsOfPieces({}, item, colorsOf)[0]!.colors;
  const single = singleColors(chosen, book);
  const colors = byFilament(single, recipe, item);
  // A recipe may leave out the letters that a code or such words ask for. Otherwise, a second color may be that of a
  // key ring.
  const hasLetters = item.codes?.length || single.length > chosen.length;
  const count = hasLetters || usual.length === 0 ? Math.max(colors.length, usual.length) : usual.length;
  const names = Array.from({ length: count }, (_, i) => {
    const name = colors[i]?.name;
    const ofMaterial = book.spools.filter(({ material }) => material === (usual[i] ?? { material }).material);
    const spool = name ? spoolFor(name, [usual[i] ?? [], ofMaterial].flat()) : usual[i];
    return spool?.color ?? name;
  });
  return [...new Set(names)].filter(Boolean).join(' + ');
}

/** Returns the codes that an item is made from. Once the order has a print file, the file tells which these are. */
function codesFor({ items = [], codes = [], file }: Order, item: Item): { code: string; count: number }[] {
  const { codes: own = [], productId, name, qty = 1 } = item;
  const isSameProduct = (other: Item) => (productId ? other.productId === productId : other.name === name);
  const codesOfOthers = new Set(
    items.flatMap((other) => (other.codes === item.codes ? [] : (other.codes ?? []))),
  );
  const made = (file?.madeFor?.pieces ?? []).flatMap((piece) => {
    const { code, count } = piece;
    return code !== null && count > 0 && isSameProduct(piece) && !codesOfOthers.has(code)
      ? [{ code, count }]
      : [];
  });
  const ownMade = made.filter(({ code }) => own.includes(code));
  if (made.length > 0) return ownMade.length > 0 ? ownMade : made;
  const noted = items.every(isSameProduct)
    ? codes.filter((code) => !codesOfOthers.has(code) && !own.includes(code))
    : [];
  // Codes in the note came later. They replace those that the buyer sent with the order.
  const wanted = own.length > 0 && noted.length > 0 ? [...own, ...noted].slice(-qty) : [...own, ...noted];
  return wanted.map((code) => ({ code, count: 1 }));
}

/** Returns a recipe's lines with the spools for these colors. */
function inColors(
  recipe: readonly Line[],
  colors: Colors,
  stock: Pick<ShopBook, 'spools' | 'gone'>,
  used: readonly StockLine[],
): readonly Line[] {
  const byWeight = recipe.toSorted((a, b) => b.grams - a.grams);
  return recipe.map((line) => {
    const chosen = colors[byWeight.indexOf(line)];
    const usualId = chosen && stockInUse(stock, 'spools', line.spool);
    const usual = stock.spools.find(({ id }) => id === usualId);
    const material = (usual ?? stock.gone.find(({ id }) => id === line.spool))?.material;
    if (!chosen || !material) return line;
    // The first spool that fits is taken, so the recipe's own has to come first.
    const spools = [
      ...(usual ? [usual] : []),
      ...stock.spools.filter((spool) => spool.material === material),
    ];
    // If the order has used a spool of that name already, it stays with it, even if the spool was removed since.
    const key = nameKeyOf('spools', { material, color: chosen.name, grams: 0 });
    const spool =
      used.find(({ id }) => nameKeyIn(stock, 'spools', id) === key) ?? spoolFor(chosen.name, spools);
    return spool && spool !== usual ? { ...line, spool: spool.id } : line;
  });
}

/** Returns the colors in a buyer's words. "Black with white letters" and "White on black" are mostly black. */
const colorsIn = (asked: string): string[] =>
  asked
    .split(/ (?:on|auf|sur|op) /i)
    .toReversed()
    .flatMap((words) => words.split(/ (?:with|and|mit|und|avec|et|met|en|\+) | ?[&/] ?/i));

/**
 * Returns the spool that a buyer's words mean. That is the spool of this name, or one whose name contains these
 * words. If there's none, the main color in the words is searched in the same way, and at last a spool that looks
 * alike.
 */
function spoolFor(asked: string, spools: readonly Spool[]): Spool | undefined {
  const names = spools.map(({ color }) => comparable(color));
  const withName = (name: string) => {
    const [words, hex] = [comparable(name), hexOf(name)];
    // "Silk coral" is coral, but "Blue gray" isn't blue.
    const isKindOf = ({ color }: Spool, i: number) =>
      names[i]!.includes(words) && (!hex || hexOf(color) === hex);
    return spools[names.indexOf(words)] ?? (NO_COLOR.test(words) ? undefined : spools.find(isKindOf));
  };
  const main = colorsIn(asked)[0]!;
  const hex = hexOf(main);
  const found = withName(asked) ?? withName(main) ?? spools.find(({ color }) => hex && hexOf(color) === hex);
  // A shop whose only blue is navy blue also sells it as "Blue" or "Dark blue". The same goes for any other shade.
  const basicColor = (name: string) => hexOf(name) && hexOf(name.replace(/.* /, ''));
  const wanted = basicColor(main);
  return found ?? spools.find(({ color }) => wanted && basicColor(color) === wanted);
}

/** Words that fit any color: "Finish:Matte" says nothing about it, and "White 2" may be the second roll of white. */
const NO_COLOR = /^ (?:silk|matte|glossy|metallic|light|dark|\d+) $/;
