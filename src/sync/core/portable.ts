import type { Paths } from '../../base/core/data_file.js';
import type { Json } from '../../base/core/result.js';
import { readFileKey } from './file_keys.js';

/** A folder's path on this computer, and the word that stands for it on every computer. */
export interface Place {
  name: 'docs' | 'photos';
  path: string;
}

/** Where the owner's files lie on this computer. Of a folder with several paths the first is the one to use. */
export interface Here {
  places: Place[];
  platform: string;
}

/** No text of the owner's begins like this. */
export const MARK = '\0';
const LONGEST = 2000;
const WHOLE = /^(?:[A-Za-z]:)?[\\/]/;
/** In a path of another computer, or from before Documents was moved, as earlier versions wrote it down. */
const ELSEWHERE = /^.*?\/(?:Pelmora\/((?:Models|Pictures|Print files)\/.+)|Library photos\/([^/]+))$/;

/**
 * The one way to write down a path. Wherever one stands in a value, it becomes relative to the owner's folders, so that it
 * holds on any computer, in a backup, and after Documents was moved.
 */
export function toPortable(value: Json, { places, platform }: Here): Json {
  const roots = places.map(({ name, path }) => ({ name, root: `${plain(path)}/` }));
  return texts(value, (text) => {
    const key = keyOf(text, roots);
    return key && readFileKey(key, platform) ? MARK + key : text;
  });
}

/** The other way round. A path that this computer can't store stays as it is, which leads nowhere. */
export function fromPortable(value: Json, { places, platform }: Here): Json {
  const roots = places.map(({ name, path }) => ({ name, root: `${plain(path)}/` }));
  return texts(value, (text) => {
    const key = text[0] === MARK ? text.slice(1) : keyOf(text, roots);
    const file = key && readFileKey(key, platform);
    const place = file && places.find(({ name }) => name === file.root);
    return place ? [place.path, ...file.parts].join(place.path.includes('\\') ? '\\' : '/') : text;
  });
}

export function pathsOf(here: () => Here): Paths {
  return {
    toFile: <T>(content: T) => toPortable(content as Json, here()) as T,
    fromFile: <T>(content: T) => fromPortable(content as Json, here()) as T,
  };
}

function keyOf(text: string, roots: readonly { name: string; root: string }[]): string {
  if (text.length > LONGEST || !WHOLE.test(text)) return '';
  const path = plain(text);
  const own = roots.find(({ root }) => path.startsWith(root));
  if (own) return `${own.name}/${path.slice(own.root.length)}`;
  const [, document, photo] = ELSEWHERE.exec(path) ?? [];
  return document ? `docs/${document}` : photo ? `photos/${photo}` : '';
}

/** With slashes, and accents in one spelling: macOS takes them apart. */
const plain = (path: string): string =>
  (/^(?:[A-Za-z]:|\\)/.test(path) ? path.replaceAll('\\', '/') : path).normalize('NFC');

/** What holds no such text is given back as it is: of years of orders, few do. */
export function texts(value: Json, change: (text: string) => string): Json {
  if (typeof value === 'string') return change(value);
  if (typeof value !== 'object' || value === null) return value;
  let changed: Json[] | Record<string, Json> | undefined;
  for (const name of Object.keys(value)) {
    const one = Reflect.get(value, name) as Json;
    const next = texts(one, change);
    if (next === one) continue;
    changed ??= Array.isArray(value) ? [...value] : { ...value };
    Reflect.set(changed, name, next);
  }
  return changed ?? value;
}
