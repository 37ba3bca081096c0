import { unzipEntry } from '../../base/back/unzip.js';
import { unesc } from '../../base/core/esc.js';

const LONGEST = 40 * 1024 * 1024;
/**
 * Limits in characters, far above what anybody needs. A file of a few kilobytes may unpack to millions of paragraphs,
 * or to a single gigantic one.
 */
const MOST_TEXT = 500_000;
const MOST_PARAGRAPH = 2_000_000;
const END = '</w:p>';

/** Returns the plain text of a Word file, with one line for each paragraph. */
export function docxText(file: Buffer): string {
  const document = unzipEntry(file, mainPart(file));
  if (!document) throw new Error("That file isn't a Word document.");
  const whole = document.toString('utf8');
  if (whole.length > LONGEST) throw new Error('that Word file is too big to read');
  const xml = withoutCopies(whole);
  const lines: string[] = [];
  for (let at = 0, length = 0; at < xml.length && length < MOST_TEXT;) {
    const end = xml.indexOf(END, at);
    const next = end < 0 ? xml.length : end;
    const line = paragraphText(xml.slice(at, Math.min(next, at + MOST_PARAGRAPH)));
    lines.push(line);
    length += line.length + 1;
    at = next + END.length;
  }
  return lines
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

/** Returns the name of the file that contains the text. Word on the web calls it "document2.xml". */
function mainPart(file: Buffer): string {
  const relationships = unzipEntry(file, '_rels/.rels')?.toString('utf8').split('<Relationship ') ?? [];
  const target = relationships
    .find((relationship) => relationship.includes('/officeDocument"'))
    ?.split('Target="')[1];
  return target?.split('"')[0]!.replace(/^\//, '') ?? 'word/document.xml';
}

/**
 * Removes the copies of text boxes that are meant for old versions of Word. Text boxes can contain other text boxes.
 */
function withoutCopies(xml: string): string {
  const [first = '', ...rest] = xml.split('<mc:Fallback>');
  let open = 0;
  const shown = rest.map((part) => {
    const ends = part.split('</mc:Fallback>');
    open = Math.max(0, open + 2 - ends.length);
    return open > 0 ? '' : ends.at(-1);
  });
  return first + shown.join('');
}

const MARKS: Record<string, string> = { tab: '\t', br: '\n', cr: '\n', noBreakHyphen: '-' };

/**
 * Returns the text of a paragraph's runs. Skips what else a paragraph contains, such as deleted words, link addresses
 * and positions of pictures.
 */
function paragraphText(xml: string): string {
  const runs = xml.matchAll(
    /<w:t(?: [^<>]*)?>([^<]*)|<w:(tab|br|cr|noBreakHyphen)(?: w:(?:type|clear)="\w*")*\/>/g,
  );
  return unesc([...runs].map(([, words = '', mark = '']) => words + (MARKS[mark] ?? '')).join(''));
}
