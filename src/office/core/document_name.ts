import { markdown, plainOf, type Block } from '../../base/core/markdown.js';
import { letterName } from './letters.js';
import { unmarked } from './md.js';
import { shortened, shortTitle } from './short_title.js';

/** A listing begins with it, and would be called "Title" like all others. */
const TITLE = /^(?:.{1,20} listing\n\s*)?[\s#*_]*title(?: \([^)\n]*\))?[\s#*_]*(?::[\s*_]*|\n\s*)/i;

/**
 * What a piece of work is, by its own words: a customer reads it as the document's title and its file's name. `business`
 * on top of it is a letterhead.
 */
export function documentName(whole: string, business = ''): string {
  const work = whole.replace(TITLE, '');
  const [line = ''] = unmarked(work).split('\n', 1);
  // A table's first line are the names of its columns, and code says nothing.
  const begins =
    line.includes('\t') || /^(?:```|<[!a-z])/i.test(work)
      ? ''
      : shortTitle(line.replace(/^(?:-|\d+\.) /, ''));
  return forFile(heading(work, business) || letterName(work)) || forFile(begins) || 'Document';
}

function heading(work: string, business: string): string {
  const [top = '', ...others] = markdown(work).map(titleIn);
  return top && top.toLowerCase() === business.toLowerCase() ? (others.find(Boolean) ?? '') : top;
}

function titleIn(block: Block): string {
  if (block.kind === 'heading') return plainOf(block.runs);
  if (block.kind !== 'paragraph') return '';
  // Models also set a title in bold.
  const [first, next] = block.runs;
  return first?.bold && (next?.text ?? '\n').startsWith('\n') ? first.text : '';
}

/** Without what no system takes in a file's name, and without the numbers of sources. */
function forFile(title: string): string {
  const name = title
    .replace(/^(?:subject(?: line)?|betreff|asunto|objet)\s*:\s*/i, '')
    .replace(/^(?:re:|\d+\.)\s*/i, '')
    .replace(/(?:\s*\[\d+\])+/g, '')
    .replace(/:\s+/g, ' - ')
    .replace(/\s*[\\/:*?"<>|\n\t]+\s*/g, ' ')
    .replace(/^\p{Ll}/u, (letter) => letter.toUpperCase());
  return /\p{L}{2}/u.test(name) ? shortened(name).replace(/[\s,.;–-]*…$|[\s,.]+$/, '') : '';
}
