import { realPath } from '../../base/back/in_dir.js';
import { PLAT } from '../../base/back/platform.js';
import type { Here, Place } from '../core/portable.js';

/** Finds the synced folders on this computer. `docs` is Documents/Pelmora, `photos` the Library photos. */
export function hereIn(docs: () => string, photos: () => string): Here {
  const placesOf = (name: Place['name'], path: () => string): Place[] => {
    try {
      // The real path comes first, because most features save files under their real path.
      return [realPath(path()), path()].map((folder) => ({ name, path: folder }));
    } catch {
      // There is no such folder right now. The office works without it.
      return [];
    }
  };
  return { places: [...placesOf('docs', docs), ...placesOf('photos', photos)], platform: PLAT };
}
