import type { Paths } from '../../base/core/data_file.js';
import type { Json } from '../../base/core/result.js';
import { readFileKey } from './file_keys.js';

/** A synced folder: the name that stands for it on every computer, and its path on this one. */
export interface Place {
  name: 'docs' | 'photos';
  path: string;
}

/**
 * Where the owner's files are on this computer. A folder can have several paths, for example one through a link. New
 * paths are built with the first.
 */
export interface Here {
  places: Place[];
  platform: string;
}

/** Begins every portable path, as in "\0docs/Models/lamp/model.stl". No text that an owner types begins with it. */
export const MARK = '\0';
const LONGEST_PATH = 2000;
const ABSOLUTE = /^(?:[A-Za-z]:)?[\\/]/;
/**
 * Finds the owner's folders in an absolute path from another computer, or from before Documents was moved. Earlier
 * versions saved such paths.
 */
const OTHER_FOLDERS = /^.*?\/(?:Pelmora\/((?:Models|Pictures|Print files)\/.+)|Library photos\/([^/]+))$/;

/**
 * Makes every path in a value relative to the owner's folders, so that it still works on another computer, from a
 * backup, and after Documents was moved. Paths are always saved in this form.
 */
export function toPortable(value: Json, { places, platform }: Here): Json {
  const roots = places.map(({ name, path }) => ({ name, root: `${normalized(path)}/` }));
  return changeTexts(value, (text) => {
    const key = keyOf(text, roots);
    return key && readFileKey(key, platform) ? MARK + key : text;
  });
}

/**
 * Turns portable paths into this computer's. A path that this system can't store stays portable, so no file
 * is found there.
 */
export function fromPortable(value: Json, { places, platform }: Here): Json {
  const roots = places.map(({ name, path }) => ({ name, root: `${normalized(path)}/` }));
  return changeTexts(value, (text) => {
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
  if (text.length > LONGEST_PATH || !ABSOLUTE.test(text)) return '';
  const path = normalized(text);
  const own = roots.find(({ root }) => path.startsWith(root));
  if (own) return `${own.name}/${path.slice(own.root.length)}`;
  const [, document, photo] = OTHER_FOLDERS.exec(path) ?? [];
  return document ? `docs/${document}` : photo ? `photos/${photo}` : '';
}

/** With forward slashes, and with each accented letter as one character: macOS may write "é" as two. */
const normalized = (path: string): string =>
  (/^(?:[A-Za-z]:|\\)/.test(path) ? path.replaceAll('\\', '/') : path).normalize('NFC');

/**
 * Changes every text in a value. Returns the value itself if nothing changed: callers check for that, and it saves
 * copying years of orders.
 */
export function changeTexts(value: Json, change: (text: string) => string): Json {
  if (typeof value === 'string') return change(value);
  if (typeof value !== 'object' || value === null) return value;
  let changed: Json[] | Record<string, Json> | undefined;
  for (const name of Object.keys(value)) {
    const member = Reflect.get(value, name) as Json;
    const next = changeTexts(member, change);
    if (next === member) continue;
    changed ??= Array.isArray(value) ? [...value] : { ...value };
    Reflect.set(changed, name, next);
  }
  return changed ?? value;
}
