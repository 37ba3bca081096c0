import type { Json } from '../../base/core/result.js';
import { readFileKey } from './file_keys.js';

/** A folder's path on this computer, and the word that stands for it on every computer. */
export interface Place {
  name: 'docs' | 'photos';
  path: string;
}

/** No text of the owner's begins like this. */
const MARK = '\0';

/** Replaces paths below the synced folders, wherever they stand in a value, by ones that hold on any computer. */
export function toPortable(value: Json, places: Place[], platform: string): Json {
  return texts(value, (text) => {
    for (const { name, path } of places) {
      if (!text.startsWith(path) || !/^[\\/]/.test(text.slice(path.length))) continue;
      const rest = text.slice(path.length + 1);
      const key = `${name}/${path.includes('\\') ? rest.replaceAll('\\', '/') : rest}`;
      if (readFileKey(key, platform)) return MARK + key;
    }
    return text;
  });
}

/** The other way round. A path that this computer can't store stays as it is, which leads nowhere. */
export function fromPortable(value: Json, places: Place[], platform: string): Json {
  return texts(value, (text) => {
    if (text[0] !== MARK) return text;
    const place = places.find(({ name }) => text.startsWith(`${MARK}${name}/`));
    const file = readFileKey(text.slice(1), platform);
    if (!place || !file) return text;
    return [place.path, ...file.parts].join(place.path.includes('\\') ? '\\' : '/');
  });
}

/** What holds no such text is given back as it is: of years of orders, few do. */
function texts(value: Json, change: (text: string) => string): Json {
  if (typeof value === 'string') return change(value);
  if (typeof value !== 'object' || value === null) return value;
  let changed: Json[] | Record<string, Json> | undefined;
  for (const [name, one] of Object.entries(value)) {
    const next = texts(one, change);
    if (next === one) continue;
    changed ??= Array.isArray(value) ? [...value] : { ...value };
    Reflect.set(changed, name, next);
  }
  return changed ?? value;
}
