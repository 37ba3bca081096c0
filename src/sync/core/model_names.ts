import { MARK, texts } from './portable.js';
import type { Rec } from './records.js';

const MODELS = 'docs/Models/';
/** An order notes the 3D file that it was made from by its folder and name alone. */
const NOTED = /^[^/\\]+\/[^/\\]+\.stl$/i;

/** The file record's key of what a text names in the Models folder; empty for any other text. */
function keyOf(text: string): string {
  if (text.startsWith(MARK + MODELS)) return text.slice(1);
  if (!NOTED.test(text)) return '';
  return text.startsWith('Models/') ? `docs/${text}` : MODELS + text;
}

/** What lies right in the Models folder, mostly a model's own folder. Empty for the key of any other file. */
export const modelOf = (key: string): string =>
  key.startsWith(MODELS) ? key.slice(MODELS.length).split('/')[0]! : '';

/** The same file of another model. */
export const inModel = (model: string, key: string): string =>
  [MODELS + model, ...key.split('/').slice(3)].join('/');

/** The keys of the models' files that a record names and its other version doesn't. */
export function namedIn(record: Rec, other?: Rec): string[] {
  const found = new Set<string>();
  texts(record, (text) => {
    found.add(keyOf(text));
    return text;
  });
  for (const key of ['', ...(other ? namedIn(other) : [])]) found.delete(key);
  return [...found];
}

/** The record with models under their new names. */
export function withNames(record: Rec, names: ReadonlyMap<string, string>): Rec {
  return texts(record, (text) => {
    const key = keyOf(text);
    const name = names.get(modelOf(key));
    if (!name) return text;
    const now = inModel(name, key);
    return text[0] === MARK ? MARK + now : now.split('/').slice(-2).join('/');
  }) as Rec;
}
