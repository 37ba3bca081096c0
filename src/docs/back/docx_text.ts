import { unzipEntry } from '../../base/back/unzip.js';
import { unesc } from '../../base/core/esc.js';

const LONGEST = 40 * 1024 * 1024;

/** The plain text of a Word file, a line for each paragraph. */
export function docxText(file: Buffer): string {
  const document = unzipEntry(file, 'word/document.xml');
  if (!document) throw new Error("That file isn't a Word document.");
  const xml = document.toString('utf8');
  if (xml.length > LONGEST) throw new Error('that Word file is too big to read');
  return xml
    .split('</w:p>')
    .map(paragraphText)
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

function paragraphText(xml: string): string {
  const text = xml
    .replaceAll('<w:tab/>', '\t')
    .replaceAll('<w:br/>', '\n')
    .replace(/<[^<>]*>/g, '');
  return unesc(text);
}
