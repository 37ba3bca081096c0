import { markdown, plainOf, type Block } from '../../base/core/markdown.js';
import { isPaper, letterName, namesPaper } from './letters.js';
import { unmarked } from './md.js';
import { shortened, shortTitle } from './short_title.js';

/** The label "Title:" at the start of a listing. If it stayed, every listing would be named "Title". */
const TITLE = /^(?:.{1,20} listing\n\s*)?[\s#*_]*title(?: \([^)\n]*\))?[\s#*_]*(?::[\s*_]*|\n\s*)/i;

/**
 * Finds a name for a text in the text itself. Customers see it as the document's title and as its file name.
 * The name of the `business` at the top is only a letterhead, and is skipped.
 */
export function documentName(whole: string, business = ''): string {
  const work = whole.replace(TITLE, '');
  const [line = ''] = unmarked(work).split('\n', 1);
  // The first line of a table has only column names, and code makes no title.
  const firstLine =
    line.includes('\t') || /^(?:```|<[!a-z])/i.test(work)
      ? ''
      : shortTitle(line.replace(/^(?:-|\d+\.) /, ''));
  // "Angebot Nr. 12" above "Sehr geehrte Damen und Herren" is a better name than the greeting.
  const isPaperTitle = namesPaper(line) && !line.endsWith(':') && !letterName(line);
  const letter = isPaperTitle ? '' : letterName(work);
  return forFile(heading(work, business) || letter) || forFile(firstLine) || 'Document';
}

function heading(work: string, business: string): string {
  const [top = '', ...others] = markdown(work).map(titleIn);
  const lines = unmarked(work).split('\n');
  if (!business || lines[0]?.toLowerCase() !== business.toLowerCase()) return top;
  // The first heading may be a long title, such as "Deck Repair and Stain Estimate". But below a letter's greeting, it
  // is only a part of the letter, such as "How to pay this invoice".
  const first = others.find(Boolean);
  if (first && isPaper(first) && !letterName(work.slice(0, work.indexOf(first)))) return first;
  // Most headings further down, such as "What happens next", don't name the whole text.
  return others.find(namesPaper) || letterName(work) || lines.find(namesPaper) || (others[0] ?? '');
}

function titleIn(block: Block): string {
  if (block.kind === 'heading') return plainOf(block.runs);
  if (block.kind !== 'paragraph') return '';
  // Instead of a heading, models also write the title as a bold line.
  const [first, next] = block.runs;
  return first?.bold && (next?.text ?? '\n').startsWith('\n') ? first.text : '';
}

/** Removes characters that aren't allowed in file names, and source numbers like [1]. */
function forFile(title: string): string {
  const name = title
    .replace(/^(?:subject(?: line)?|betreff|asunto|objet|ämne|ärende|assunto|oggetto|onderwerp)\s*:\s*/i, '')
    .replace(/^(?:re:|\d+\.)\s*/i, '')
    .replace(/(?:\s*\[\d+\])+/g, '')
    .replace(/:\s+/g, ' - ')
    .replace(/\s*[\\/:*?"<>|\n\t]+\s*/g, ' ')
    .replace(/^\p{Ll}/u, (letter) => letter.toUpperCase());
  return /\p{L}{2}/u.test(name) ? shortened(name).replace(/[\s,.;–-]*…$|[\s,.]+$/, '') : '';
}
