import { basename, dirname, extname } from 'node:path';
import { wordsIn } from '../../base/core/task_name.js';

/** The words of a model folder's name. */
export const titleOf = (dir: string): string => wordsIn(basename(dir));

/** The same as people write it: "cute-dragon (2)" is a "Cute dragon (2)". */
export function shownTitle(dir: string): string {
  const words = titleOf(dir).replaceAll('-', ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}

const DATED = /^\d{4}-\d\d-\d\d /;
/** What is made of a model lies in folders of their own inside the model's, which its owner may have named. */
const MADE = /^(?:photos|videos|game)$/i;

/** The folder of the model that a file belongs to. */
export function modelFolder(file: string): string {
  const dir = dirname(file);
  const above = dirname(dir);
  return DATED.test(basename(above)) || MADE.test(basename(dir)) ? above : dir;
}

/** What a copy of a model's file is called: "Owl.stl", "Owl hero.png". */
export function copyName(file: string): string {
  const title = titleOf(modelFolder(file));
  const own = basename(file, extname(file)) === 'model' ? '' : ` ${basename(file, extname(file))}`;
  return title + own + extname(file).toLowerCase();
}
