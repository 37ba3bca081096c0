import { basename, dirname, extname } from 'node:path';

/** A model folder's name without its date and time. */
export function titleOf(dir: string): string {
  const words = basename(dir).split(' ');
  return (words.length > 2 ? words.slice(2) : words).join(' ');
}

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
