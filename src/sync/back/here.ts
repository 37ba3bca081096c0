import { realPath } from '../../base/back/in_dir.js';
import { PLAT } from '../../base/back/platform.js';
import type { Here, Place } from '../core/portable.js';

/** `docs`: Documents/Pelmora. `photos`: the Library photos. */
export function hereIn(docs: () => string, photos: () => string): Here {
  const of = (name: Place['name'], path: () => string): Place[] => {
    try {
      // Features mostly write down a file's real path.
      return [realPath(path()), path()].map((one) => ({ name, path: one }));
    } catch {
      // Without a Documents folder there is still an office.
      return [];
    }
  };
  return { places: [...of('docs', docs), ...of('photos', photos)], platform: PLAT };
}
