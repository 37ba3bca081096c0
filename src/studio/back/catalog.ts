import type { Log } from '../../base/back/context.js';
import { catalogOf, GROUPS } from '../core/catalog.js';
import type { MakerDescriptor } from '../core/channels.js';

/**
 * All makers. A table that can't be read costs only its own. `test` adds those of core/makers/test.ts, where a
 * developer tries some out.
 */
export async function loadCatalog(log: Log = () => {}, test = false): Promise<MakerDescriptor[]> {
  const names = test ? [...GROUPS, 'test'] : GROUPS;
  const tables = names.map(async (name) => {
    const file = `../core/makers/${name}.js`;
    try {
      return ((await import(file)) as { default: unknown }).default;
    } catch (error) {
      log('studio catalog', error);
      return [];
    }
  });
  return catalogOf(await Promise.all(tables));
}
