import { basename, dirname, extname } from 'node:path';
import { wordsIn } from '../../base/core/task_name.js';

/** The words of a model folder's name. */
export const titleOf = (dir: string): string => wordsIn(basename(dir));

/** The same as people write it: "cute-dragon (2)" is a "Cute dragon (2)". */
export function shownTitle(dir: string): string {
  const words = titleOf(dir).replaceAll('-', ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}

/** What a copy of a model's file is called: "Owl.stl", "Owl hero.png". */
export function copyName(file: string): string {
  const dir = dirname(file);
  // Photos and drawings lie in a folder of their own inside the model's.
  const title = titleOf(/^\d{4}-\d\d-\d\d /.test(basename(dir)) ? dir : dirname(dir));
  const own = basename(file, extname(file)) === 'model' ? '' : ` ${basename(file, extname(file))}`;
  return title + own + extname(file).toLowerCase();
}
