import { hexOf } from '../../personalize/core/named_colors.js';
import type { Recipe, ShopBook, Spool } from './book.js';
import { inUse, likeIn, likeOf } from './in_use.js';
import { colorsIn, wordsIn } from './said.js';
import type { StockLine } from './orders.js';
import type { SoldIn } from './counts.js';
import { usedBy } from './used.js';

type Line = Recipe['colors'][number];

/** The colors of a piece, what most of it is made of first; null where its buyer had no choice. */
export type Colors = readonly ({ name: string } | null)[];
/** Those that a buyer's code asks for. */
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
  file?: SoldIn['file'];
}

/**
 * What one piece of an item is printed of. A recipe names one of the colors that a piece is sold in; who chose another gets it of
 * the spool that is called so, if it is the same material: "Matte black" is black.
 */
export function filamentOf(
  order: Order,
  item: Item,
  book: Pick<ShopBook, 'products' | 'spools' | 'gone'>,
  colorsOf: ColorsOf,
): Line[] {
  const usual = book.products.find(({ id }) => id === item.productId)?.recipe.colors ?? [];
  if (usual.length === 0) return [];
  const pieces = chosenFor(order, item, colorsOf);
  const all = pieces.reduce((sum, { count }) => sum + count, 0);
  const lines = new Map<string, number>();
  const made = usedBy(order);
  // "Color" alone may be that of the letters.
  const isMain = /\b(?:primary|main|base) colou?r *:/i.test(item.variations ?? '');
  for (const { colors, count } of pieces) {
    const isClear = isMain || usual.length === 1 || usual.length === colors.length;
    for (const { spool, grams } of isClear ? inColors(usual, colors, book, made) : usual)
      lines.set(spool, (lines.get(spool) ?? 0) + (grams * count) / all);
  }
  return [...lines].map(([spool, grams]) => ({ spool, grams }));
}

/** The colors that an item was ordered in: chosen in the listing, or in the codes of its pieces. */
export function chosenFor(order: Order, item: Item, colorsOf: ColorsOf): { colors: Colors; count: number }[] {
  const listed = colorsIn(item.variations ?? '').map((name) => ({ name }));
  const pieces = codesFor(order, item).map(({ code, count }) => {
    const colors = colorsOf(code);
    return { colors: colors.some(Boolean) ? colors : listed, count };
  });
  return pieces.length > 0 ? pieces : [{ colors: listed, count: 1 }];
}

/** Once the order's file is made, that tells which codes an item is made from. */
function codesFor({ items = [], codes = [], file }: Order, item: Item): { code: string; count: number }[] {
  const { codes: own = [], productId, name, qty = 1 } = item;
  const isSame = (one: Item) => (productId ? one.productId === productId : one.name === name);
  const others = new Set(items.flatMap((one) => (one.codes === item.codes ? [] : (one.codes ?? []))));
  const made = (file?.madeFor?.pieces ?? []).flatMap((piece) => {
    const { code, count } = piece;
    return code !== null && count > 0 && isSame(piece) && !others.has(code) ? [{ code, count }] : [];
  });
  const ownMade = made.filter(({ code }) => own.includes(code));
  if (made.length > 0) return ownMade.length > 0 ? ownMade : made;
  const noted = items.every(isSame) ? codes.filter((code) => !others.has(code) && !own.includes(code)) : [];
  // What came later replaces what was ordered first.
  const all = own.length > 0 && noted.length > 0 ? [...own, ...noted].slice(-qty) : [...own, ...noted];
  return all.map((code) => ({ code, count: 1 }));
}

function inColors(
  usual: readonly Line[],
  colors: Colors,
  stock: Pick<ShopBook, 'spools' | 'gone'>,
  made: readonly StockLine[],
): readonly Line[] {
  const byWeight = usual.toSorted((a, b) => b.grams - a.grams);
  return usual.map((line) => {
    const chosen = colors[byWeight.indexOf(line)];
    const now = chosen && inUse(stock, 'spools', line.spool);
    const recipe = stock.spools.find(({ id }) => id === now);
    const material = (recipe ?? stock.gone.find(({ id }) => id === line.spool))?.material;
    if (!chosen || !material) return line;
    // The recipe's own comes first.
    const all = [...(recipe ? [recipe] : []), ...stock.spools.filter((one) => one.material === material)];
    // What it was made of may be removed by now.
    const like = likeOf('spools', { material, color: chosen.name, grams: 0 });
    const own = made.find(({ id }) => likeIn(stock, 'spools', id) === like) ?? spoolFor(chosen.name, all);
    return own && own !== recipe ? { ...line, spool: own.id } : line;
  });
}

/**
 * The spool that a buyer's words mean: the one of that name, or else one whose name has them in it. Where there is neither, the
 * same is tried for what most of the piece is, and the last that counts is how it looks.
 */
function spoolFor(asked: string, spools: readonly Spool[]): Spool | undefined {
  const names = spools.map(({ color }) => wordsIn(color));
  const called = (name: string) => {
    const [words, hex] = [wordsIn(name), hexOf(name)];
    // "Silk coral" is coral, but "Blue gray" isn't blue.
    const isSo = ({ color }: Spool, i: number) => names[i]!.includes(words) && (!hex || hexOf(color) === hex);
    return spools[names.indexOf(words)] ?? (NO_COLOR.test(words) ? undefined : spools.find(isSo));
  };
  // "Black with white letters" and "White on black" are mostly black.
  const most = asked
    .replace(/.* (?:on|auf|sur|op) /i, '')
    .split(/ (?:with|and|mit|und|avec|et|met|en|\+) | ?[&/]/i)[0]!;
  const hex = hexOf(most);
  const alike = called(asked) ?? called(most) ?? spools.find(({ color }) => hex && hexOf(color) === hex);
  // Where navy blue is the only one there is, it is sold as blue, or as dark blue; and plain blue as navy blue.
  const shade = (name: string) => hexOf(name) && hexOf(name.replace(/.* /, ''));
  const wanted = shade(most);
  return alike ?? spools.find(({ color }) => wanted && shade(color) === wanted);
}

/** "Finish:Matte" fits any color, and "White 2" may be the second roll of white. */
const NO_COLOR = /^ (?:silk|matte|glossy|metallic|light|dark|\d+) $/;
