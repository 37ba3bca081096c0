import { MARK, changeTexts } from './portable.js';
import type { Rec } from './records.js';

const MODELS = 'docs/Models/';
/** How an order names the 3D file that it was made from: by folder and name, as in "Cat keychain/model.stl". */
const FOLDER_AND_NAME = /^[^/\\]+\/[^/\\]+\.stl$/i;

/** The key of the file in the Models folder that a text names. Empty if the text names none. */
function keyOf(text: string): string {
  if (text.startsWith(MARK + MODELS)) return text.slice(1);
  if (!FOLDER_AND_NAME.test(text)) return '';
  return text.startsWith('Models/') ? `docs/${text}` : MODELS + text;
}

/** The name of a model's folder, or of a 3D file that lies right in Models. Empty for files elsewhere. */
export const modelOf = (key: string): string =>
  key.startsWith(MODELS) ? key.slice(MODELS.length).split('/')[0]! : '';

/** Moves a file's key to another model: "docs/Models/cat/model.stl" becomes "docs/Models/cat k4m9t/model.stl". */
export const inModel = (model: string, key: string): string =>
  [MODELS + model, ...key.split('/').slice(3)].join('/');

/** The keys of all files in the Models folder that a record names, except those that `other` names too. */
export function namedIn(record: Rec, other?: Rec): string[] {
  const keys = new Set<string>();
  changeTexts(record, (text) => {
    keys.add(keyOf(text));
    return text;
  });
  for (const key of ['', ...(other ? namedIn(other) : [])]) keys.delete(key);
  return [...keys];
}

/** The record with the paths of renamed models changed. `names` has the new names by the old ones. */
export function withNames(record: Rec, names: ReadonlyMap<string, string>): Rec {
  return changeTexts(record, (text) => {
    const key = keyOf(text);
    const name = names.get(modelOf(key));
    if (!name) return text;
    const newKey = inModel(name, key);
    return text[0] === MARK ? MARK + newKey : newKey.split('/').slice(-2).join('/');
  }) as Rec;
}
