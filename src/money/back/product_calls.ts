import { statSync } from 'node:fs';
import { basename, join } from 'node:path';
import { copyOut } from '../../base/back/copy_out.js';
import type { ModuleContext } from '../../base/back/context.js';
import { newFolder } from '../../base/back/new_folder.js';
import type { Handlers } from '../../base/core/channels.js';
import { dayKey } from '../../base/core/dates.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields } from '../../base/core/read.js';
import { checkStlFile } from '../../models/back/api.js';
import { printers } from '../../printer/back/api.js';
import type { Product, Recipe, ShopBook } from '../core/book.js';
import { withOriginalStock } from '../core/recipe_stock.js';
import { withNameRemembered, isSoldAs, withoutNameElsewhere } from '../core/match.js';
import type { MoneyCalls } from '../core/channels.js';
import { stockUsedBy } from '../core/stock_entries.js';
import { linkOrders, unlinked } from './orders.js';
import { CAP, cleanProduct } from './records.js';
import type { Shop } from './shop.js';
import { newId } from './values.js';

type Calls = Pick<MoneyCalls, 'product_save' | 'product_remove' | 'product_model' | 'product_from_slice'>;
export type ProductContext = Pick<ModuleContext, 'dialogs' | 'inModels' | 'jobDir' | 'MODELS_DIR'>;

const MB = 1024 * 1024;
export const CANCELED = { ok: false, canceled: true } as const;

export function productCalls(shop: Shop, ctx: ProductContext): Handlers<Calls> {
  const product = (id: unknown) => shop.book.products.find((one) => one.id === id);
  const withProduct = (changed: Product) =>
    shop.book.products.map((one) => (one.id === changed.id ? changed : one));

  return {
    product_save(form) {
      shop.store.check();
      const { book } = shop;
      const typed = fields(form);
      const old = product(typed.id);
      if (!old && book.products.length >= CAP.products)
        throw new PlainError(`You can keep up to ${CAP.products} products.`);
      const cleaned = cleanProduct({
        ...old,
        ...typed,
        recipe: { ...old?.recipe, ...fields(typed.recipe) },
      });
      const saved = {
        ...cleaned,
        recipe: old ? withOriginalStock(cleaned.recipe, old.recipe, book) : cleaned.recipe,
        id: old?.id ?? newId('pd'),
        model: old?.model ?? null,
        modelName: old?.modelName ?? '',
        created: old ? old.created : dayKey(shop.now()),
      };
      const oldNames = old ? [old.name, ...old.match] : [];
      const newNames = [saved.name, ...saved.match].filter((name) => !oldNames.includes(name));
      let products = newNames.reduce<ShopBook['products']>(
        (all, name) => withoutNameElsewhere(all, saved.id, name),
        old ? withProduct(saved) : [...book.products, saved],
      );
      // Marketplaces go on using the product's old name for its items.
      if (old && newNames.includes(saved.name) && isSoldAs(old, book))
        products = withNameRemembered(products, old.id, old.name);
      const { book: next, linked } = linkOrders(book, products, [saved.id], {
        hasFirstRecipe: old !== undefined && isFirstRecipe(old.recipe, saved.recipe),
      });
      shop.change(next);
      return { ok: true, product: product(saved.id)!, linked };
    },

    product_remove(id) {
      shop.store.check();
      const { book } = shop;
      const products = book.products.filter((one) => one.id !== id);
      // Orders that have used stock stay linked to the product, so that it's known what the stock was for.
      const orders = book.orders.map((order) =>
        stockUsedBy(order).length > 0 ? order : unlinked(order, String(id)),
      );
      shop.change({ ...book, products, orders });
      return { ok: true };
    },

    async product_model(id) {
      shop.store.check();
      const name = product(id)?.name;
      if (name === undefined) throw new PlainError('Save the product first.');
      const [picked] = await ctx.dialogs.openFile({
        title: "Pick the product's 3D file",
        dir: ctx.MODELS_DIR(),
        filters: [{ name: '3D print file (STL)', extensions: ['stl'] }],
      });
      if (!picked) return CANCELED;
      if (!isFileOf(picked, 84, 512 * MB))
        throw new PlainError("That file can't be used (empty or over 512 MB).");
      const size = checkStlFile(picked);
      // Slicers and the build plate only take files from the Models folder.
      const model = ctx.inModels(picked) ?? (await copyIn(picked, name));
      const saved = product(id);
      if (!saved) throw new PlainError('Save the product first.');
      const modelName = basename(picked).slice(0, 80);
      shop.change({ ...shop.book, products: withProduct({ ...saved, model, modelName }) });
      return { ok: true, modelName, size };
    },

    async product_from_slice() {
      const [picked] = await ctx.dialogs.openFile({
        title: 'Pick the sliced file (from your slicer)',
        filters: [{ name: 'Sliced file', extensions: ['gcode', 'bgcode', '3mf'] }],
      });
      if (!picked) return CANCELED;
      if (!isFileOf(picked, 20, 1024 * MB)) throw new PlainError("That file can't be read.");
      const api = printers();
      if (!api) throw new PlainError("Reading sliced files isn't available.");
      const { grams, seconds, colors, plates } = readSlice(() => api.fileStats(picked));
      if (!grams && !seconds)
        throw new PlainError(
          "The slicer didn't write the grams or the time into that file. Type them in instead.",
        );
      return {
        ok: true,
        grams: grams ?? 0,
        hours: Math.round(((seconds ?? 0) / 3600) * 100) / 100,
        colors: colors.map((color) => ({ grams: color.grams, hex: color.color })),
        ...(plates && { plates }),
      };
    },
  };

  async function copyIn(picked: string, name: string): Promise<string> {
    const model = join(newFolder(name, ctx.jobDir), 'model.stl');
    await copyOut(picked, model);
    return model;
  }
}

/** Whether a product gets its first recipe, or filament in its recipe for the first time. */
function isFirstRecipe(before: Recipe, now: Recipe): boolean {
  const hasFilament = ({ colors }: Recipe) => colors.some(({ grams }) => grams > 0);
  const isBlank = before.parts.length + before.packaging.length === 0;
  return !hasFilament(before) && (hasFilament(now) || isBlank);
}

function readSlice<T>(read: () => T): T {
  try {
    return read();
  } catch (error) {
    if (error instanceof PlainError) throw error;
    throw new PlainError("That file can't be read. Pick a .gcode or .gcode.3mf your slicer saved.", {
      cause: error,
    });
  }
}

export function isFileOf(path: string, least: number, most: number): boolean {
  const stat = statSync(path, { throwIfNoEntry: false });
  return stat !== undefined && stat.isFile() && stat.size >= least && stat.size <= most;
}
