import type { Log } from '../../base/back/context.js';
import { catalogOf, GROUPS } from '../core/catalog.js';
import type { MakerDescriptor } from '../core/channels.js';

/**
 * Loads all makers. If one of the tables can't be loaded, only its makers are missing. `test` adds
 * core/makers/test.ts, where developers can try out new makers.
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
