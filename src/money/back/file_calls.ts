import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import type { ModuleContext } from '../../base/back/context.js';
import { proposed } from '../../base/back/dialog_place.js';
import { fsPlain } from '../../base/back/plain_errors.js';
import { saveChosen } from '../../base/back/whole_file.js';
import type { Handlers } from '../../base/core/channels.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { MoneyCalls } from '../core/channels.js';
import { exportRows, toCSV } from './accountant.js';
import { LIM, TOO_BIG } from './import/csv.js';
import { Imports } from './import/imports.js';
import { XLSX_MSG } from './import/read_orders.js';
import { pacer } from './pace.js';
import { CANCELED, isFileOf } from './product_calls.js';
import type { Shop } from './shop.js';
import { day } from './values.js';

type Calls = Pick<MoneyCalls, 'import_pick' | 'import_commit' | 'export'>;
export type FileContext = Pick<ModuleContext, 'dialogs' | 'app'>;

export function fileCalls(shop: Shop, ctx: FileContext): Handlers<Calls> {
  const imports = new Imports(shop);
  const progress = (pct: number) => shop.emit({ what: 'progress', pct });

  return {
    async import_pick() {
      shop.store.check();
      const [picked] = await ctx.dialogs.openFile({
        title: 'Pick the orders file from Etsy or TikTok Shop',
        filters: [{ name: 'Orders file (CSV)', extensions: ['csv', 'txt', 'xlsx', 'xls'] }],
      });
      if (!picked) return CANCELED;
      if (/\.xlsx?$/i.test(picked)) throw new PlainError(XLSX_MSG);
      if (!isFileOf(picked, 0, Infinity)) throw new PlainError('Pick a file.');
      if (!isFileOf(picked, 0, LIM.bytes)) throw new PlainError(TOO_BIG);
      const bytes = await readFile(picked).catch(unreadable);
      const preview = await imports.preview(bytes, basename(picked), pacer(progress));
      return { ok: true, ...preview };
    },

    import_commit: async (token, links, typedToo) => ({
      ok: true,
      ...(await imports.commit(token, links, typedToo, pacer(progress))),
    }),

    async export(from, to) {
      const range = { from: day(from), to: day(to) };
      const tag = range.from && range.to ? `${range.from} to ${range.to}` : 'all';
      const path = await ctx.dialogs.saveFile({
        title: 'Save sales for your accountant',
        path: proposed(ctx.app, 'documents', `Pelmora sales ${tag}.csv`),
        filters: [{ name: 'CSV (Excel, Google Sheets)', extensions: ['csv'] }],
      });
      if (!path) return CANCELED;
      const rows = exportRows(shop.book, shop.sums, range);
      try {
        saveChosen(path, toCSV(rows, ctx.app.locale()));
      } catch (error) {
        unreadable(error);
      }
      return { ok: true, rows: rows.length - 1, name: basename(path) };
    },
  };
}

/** Throws an error that the seller understands. Usually the file is open in a spreadsheet, and they can close it. */
function unreadable(error: unknown): never {
  const sentence = fsPlain(error, 'that folder');
  throw sentence ? new PlainError(sentence, { cause: error }) : error;
}
