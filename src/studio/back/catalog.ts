import { statSync } from 'node:fs';
import type { Log } from '../../base/back/context.js';
import { catalogOf, GROUPS } from '../core/catalog.js';
import type { Maker } from '../core/channels.js';

interface Options {
  /** Adds the makers of core/makers/test.ts, where a developer tries some out. */
  test?: boolean;
  /** Reads tables again that may have changed since. */
  fresh?: boolean;
  log?: Log;
}

/** All makers. A table that can't be read costs only its own. */
export async function loadCatalog({ test = false, fresh = false, log = () => {} }: Options = {}): Promise<
  Maker[]
> {
  const names = test ? [...GROUPS, 'test'] : GROUPS;
  const tables = names.map(async (name) => {
    const file = `../core/makers/${name}.js`;
    try {
      const address = fresh ? `${file}?${statSync(new URL(file, import.meta.url)).mtimeMs}` : file;
      return ((await import(address)) as { default: unknown }).default;
    } catch (error) {
      log('studio catalog', error);
      return [];
    }
  });
  return catalogOf(await Promise.all(tables));
}
