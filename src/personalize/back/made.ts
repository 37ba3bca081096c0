import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import type { ModuleContext } from '../../base/back/context.js';
import { fields, list, text } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import { newerVersion } from '../../models/back/api.js';
import type { ModelFiles } from '../../models/core/model.js';
import { keyOf, type OrderRow } from '../core/order_row.js';
import { OFFERS_MADE } from '../core/data.js';

const MOST = 3000;

type Files = Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'inModels'>;
interface Made {
  key: string;
  files: ModelFiles;
  /** The project file as it was first made, if `files` is a later version. */
  first?: string;
}

const readMade = (ctx: Files): Made[] =>
  list(fields(ctx.readJSON(OFFERS_MADE)).made).filter(
    (one): one is Made => isRecord(one) && typeof one.key === 'string' && isRecord(one.files),
  );

/** Saves which files were made for an order, so that they aren't made again after a restart. */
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
    ...(text(more.doubt) && { doubt: text(more.doubt) }),
  };
  const known = readMade(ctx);
  const before = known.find((one) => one.key === key);
  const isSame = before && dirname(before.files.blend) === dirname(files.blend);
  const made: Made = { key: text(key), files, ...(isSame && { first: before.first ?? before.files.blend }) };
  const others = known.filter((one) => one !== before);
  ctx.writeJSON(OFFERS_MADE, { v: 1, made: [...others, made].slice(-MOST) });
}

/** If a piece was split onto plates and one of their files is missing, the whole piece is used again. */
function withoutMissingPlates({ plates, ...files }: ModelFiles): ModelFiles {
  return plates?.every(({ stl }) => stl && existsSync(stl)) ? { ...files, plates } : files;
}

/**
 * Returns the files that were already made for each row, or null. If the seller has saved a newer version of a piece,
 * its files are returned.
 */
export async function madeFiles(ctx: Files, keys: readonly string[]) {
  const known = new Map(readMade(ctx).map((one) => [one.key, one]));
  return Promise.all(
    keys.map(async (key) => {
      const noted = known.get(key);
      if (!noted) return null;
      const { files, first = files.blend } = noted;
      const newer = await newerVersion(files.blend);
      if (!newer && !existsSync(files.stl ?? files.blend)) return null;
      const made = newer ?? withoutMissingPlates(files);
      return { made, changed: made.blend !== first };
    }),
  );
}

export async function withMade(ctx: Files, rows: readonly OrderRow[]): Promise<OrderRow[]> {
  const made = await madeFiles(
    ctx,
    rows.map((row) => (row.ok ? keyOf(row) : '')),
  );
  return rows.map((row, i) => (row.ok ? { ...row, ...made[i] } : row));
}
