import { basename, dirname, extname } from 'node:path';
import { wordsIn } from '../../base/core/task_name.js';

/** Returns the words in the name of a model's folder, such as "red-mug". */
export const titleOf = (dir: string): string => wordsIn(basename(dir));

/** Returns a model's title for display: "cute-dragon (2)" becomes "Cute dragon (2)". */
export function shownTitle(dir: string): string {
  const words = titleOf(dir).replaceAll('-', ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}

const DATED = /^\d{4}-\d\d-\d\d /;
/**
 * Subfolders of a model's folder. They are known by their names, because the owner may have renamed the model's
 * folder so that it doesn't begin with a date anymore.
 */
const SUBFOLDERS = /^(?:photos|videos|game)$/i;

export function modelFolder(file: string): string {
  const dir = dirname(file);
  const above = dirname(dir);
  return DATED.test(basename(above)) || SUBFOLDERS.test(basename(dir)) ? above : dir;
}

/** Returns the suggested name for a copy of a model's file, such as "Owl.stl" or "Owl hero.png". */
export function copyName(file: string): string {
  const title = titleOf(modelFolder(file));
  const own = basename(file, extname(file)) === 'model' ? '' : ` ${basename(file, extname(file))}`;
  return title + own + extname(file).toLowerCase();
}
