import { markdown, plainOf } from '../../base/core/markdown.js';
import { letterName } from './letters.js';
import { shortTitle } from './short_title.js';

/** What a piece of work is, by its own words: a customer reads it as the document's title and its file's name. */
export function documentName(work: string): string {
  const [top] = markdown(work);
  const runs = top && 'runs' in top ? top.runs : [];
  const [first, next] = runs;
  // Models also set a title in bold.
  const isBold = first?.bold === true && (next?.text ?? '\n').startsWith('\n');
  const isHeading = top?.kind === 'heading' || isBold;
  const title = plainOf(isBold ? [first] : runs);
  const name = isHeading && title ? title : letterName(work) || title;
  // No system takes these in a file's name.
  return shortTitle(name.replace(/\s*[\\/:*?"<>|]+\s*/g, ' ').trim()) || 'Document';
}
