import { existsSync } from 'node:fs';
import type { ModuleContext } from '../../base/back/context.js';
import { fields, list, text } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import type { ModelFiles } from '../../models/core/model.js';
import { keyOf, type OrderRow } from '../core/order_row.js';
import { OFFERS_MADE } from '../core/data.js';

const MOST = 3000;

type Files = Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'inModels'>;
interface Made {
  key: string;
  files: ModelFiles;
}

const readMade = (ctx: Files): Made[] =>
  list(fields(ctx.readJSON(OFFERS_MADE)).made).filter(
    (one): one is Made => isRecord(one) && typeof one.key === 'string' && isRecord(one.files),
  );

/** Notes an order's print file, so that nobody makes it a second time after a restart. */
export function noteMade(ctx: Files, key: unknown, given: unknown): void {
  const { dir, blend, glb, ...more } = fields(given);
  const inside = (path: unknown) => (path ? ctx.inModels(path) : null);
  if (!text(key) || !inside(blend)) return;
  const files: ModelFiles = {
    dir: inside(dir) ?? '',
    blend: inside(blend)!,
    glb: inside(glb) ?? '',
    stl: inside(more.stl),
    preview: inside(more.preview),
    obj: inside(more.obj),
    threemf: inside(more.threemf),
    ...(list(more.plates).length > 0 && {
      plates: list(more.plates).map((plate) => ({
        stl: inside(fields(plate).stl),
        threemf: inside(fields(plate).threemf),
      })),
    }),
  };
  const others = readMade(ctx).filter((one) => one.key !== key);
  ctx.writeJSON(OFFERS_MADE, { v: 1, made: [...others, { key: text(key), files }].slice(-MOST) });
}

/** The rows with the print files that they have already, unless the owner has deleted those. */
export function withMade(ctx: Files, rows: readonly OrderRow[]): OrderRow[] {
  const made = new Map(readMade(ctx).map(({ key, files }) => [key, files]));
  return rows.map((row) => {
    const files = row.ok ? made.get(keyOf(row)) : undefined;
    return row.ok && files && existsSync(files.stl ?? files.blend) ? { ...row, made: files } : row;
  });
}
