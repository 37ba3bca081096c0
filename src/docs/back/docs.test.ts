import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { unzipEntry } from '../../base/back/unzip.js';
import { zip } from '../../base/back/zip.js';
import { cpuTime } from '../../base/fixtures/cpu_time.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import type { PdfOptions } from '../../desktop/back/host.js';
import { isLandscape, toHtml } from '../core/html.js';
import { documentXml } from '../core/word_xml.js';
import { toDocx } from './docx.js';
import { docxText } from './docx_text.js';
import { exportDoc, readTextFile } from './api.js';

const log = () => {};

test('a Word file contains the whole text, but no characters that XML forbids', () => {
  const file = toDocx(
    'Tom & "Jerry" <1>',
    'Dear\u0000 \ud800\uffff\ufffe\u000bAnna,\nthanks\n\n## Terms\n1. One &amp; <b>\n- two\n\n|a|b|\n|-|-|\n|c|d|',
    'Pottery · May',
  );
  expect(docxText(file)).toBe(
    'Pottery · May\nDear \ufffdAnna,\nthanks\nTerms\n1.\tOne &amp; <b>\n•\ttwo\na\nb\nc\nd',
  );
});

test('Hebrew text and its tables run from right to left in Word', () => {
  const xml = documentXml('שלום, **דנה**.\n\n|פריט|מחיר|\n|-|-|\n\nThanks', '');
  const [first, ...rest] = xml.match(/<w:p>.*?<\/w:p>/g)!;
  expect(first).toMatch(/^<w:p><w:pPr><w:bidi\/><w:spacing .*<w:b\/><w:bCs\/><w:rtl\/>/);
  expect(rest.at(-1)).not.toMatch(/bidi|rtl/);
  expect(xml).toContain('<w:tblPr><w:bidiVisual/>');
});

test('a German owner gets A4 paper, with text as wide as on Letter paper', async () => {
  const dir = tempDir();
  let options: PdfOptions | undefined;
  const host = {
    locale: () => 'de-DE',
    path: () => dir,
    saveFile: async ({ path = '' }) => path,
    printPdf: async (_file: string, given: PdfOptions) => {
      options = given;
      return Buffer.from('%PDF');
    },
  };
  for (const kind of ['docx', 'pdf']) await exportDoc(host, log, kind, 'Angebot', 'Tulpen', '');
  expect(options).toMatchObject({ paper: 'A4', margins: { left: expect.closeTo((210 / 25.4 - 7.1) / 2) } });
  const xml = unzipEntry(readFileSync(join(dir, 'Angebot.docx')), 'word/document.xml')!.toString();
  expect(xml).toContain('<w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1200" w:right="1033"');
});

test('the parts of a Word file are valid XML, and a Word file from another program can be read', () => {
  const made = join(tempDir(), 'made.docx');
  writeFileSync(made, toDocx('T', '**a**\n\n|a|b|\n|-|-:|\n|c|d|\n\n---', 's'));
  const other = join(tempDir(), 'other.docx');
  const script = `
import sys, zipfile, xml.dom.minidom as dom
made = zipfile.ZipFile(sys.argv[1])
for name in made.namelist(): dom.parseString(made.read(name))
other = zipfile.ZipFile(sys.argv[2], 'w', zipfile.ZIP_STORED)
other.writestr('a.txt', 'x')
other.writestr('word/document.xml', '<w:p w:a="1"><w:r><w:t>Mug</w:t><w:tab/><w:t>&#36;9 &amp;lt; Caf&#xE9;</w:t></w:r></w:p><w:p/><w:p><w:t>Bowl</w:t></w:p>')
print(len(made.namelist()))`;
  expect(execFileSync('python3', ['-c', script, made, other], { encoding: 'utf8' })).toBe('6\n');
  expect(docxText(readFileSync(other))).toBe('Mug\t$9 &lt; Café\nBowl');
});

test('a file from Word on the web can be read, although its text part has another name', () => {
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument';
  const links = `<Relationships><Relationship Id="a" Type="b" Target="c"/><Relationship Id="d" Type="${type}" Target="/word/document2.xml"/></Relationships>`;
  const parts = { '_rels/.rels': links, 'word/document2.xml': '<w:p><w:r><w:t>Mug $18</w:t></w:r></w:p>' };
  expect(docxText(zip(Object.entries(parts).map(([name, xml]) => ({ name, data: Buffer.from(xml) }))))).toBe(
    'Mug $18',
  );
});

test('only the visible text of a Word file is read: no deleted words, link addresses or copies of text boxes', () => {
  const box = '<w:txbxContent><w:p><w:r><w:t>Closed on Mondays</w:t></w:r></w:p></w:txbxContent>';
  const inner = `<mc:AlternateContent><mc:Fallback>${box}</mc:Fallback></mc:AlternateContent>`;
  const document = `<w:p><w:r><w:t xml:space="preserve">Mug </w:t></w:r>
<w:del w:author="Ann"><w:r><w:delText>$15</w:delText></w:r></w:del><w:ins><w:r><w:t>$18</w:t></w:r></w:ins></w:p>
<w:p><w:r><w:instrText> HYPERLINK "https://a.example" </w:instrText></w:r><w:r><w:t>Our shop</w:t></w:r>
<w:r><w:br w:type="textWrapping" w:clear="all"/><w:t>555</w:t><w:noBreakHyphen/><w:t>0142</w:t></w:r></w:p>
<w:p><w:r><wp:posOffset>914400</wp:posOffset>${box}<mc:Fallback>${inner}${box}</mc:Fallback></w:r></w:p>`;
  const file = zip([{ name: 'word/document.xml', data: Buffer.from(document) }]);
  expect(docxText(file)).toBe('Mug $18\nOur shop\n555-0142\nClosed on Mondays');
});

test('a Word file of a few kilobytes that unpacks to millions of paragraphs is read quickly', () => {
  const document = `<w:p><w:t>Mug</w:t></w:p>${'</w:p>'.repeat(6e6)}`;
  const file = zip([{ name: 'word/document.xml', data: Buffer.from(document) }]);
  expect(cpuTime(() => expect(docxText(file)).toBe('Mug'))).toBeLessThan(6000);
});

test('a page to print shows HTML tags as text, and continues a numbered list after a paragraph', () => {
  const html = toHtml('<i>', '1. a\n\nwhy\n\n2. b\n\nnew\n\n3) <script>\n- x', '');
  expect(html).toContain('<title>&lt;i&gt;</title>');
  expect(html).not.toContain('<script>');
  expect(html.match(/<\/?[ou]l.*?>/g)).toEqual([
    '<ol>',
    '</ol>',
    '<ol start="2">',
    '</ol>',
    '<ol start="3">',
    '</ol>',
    '<ul>',
    '</ul>',
  ]);
});

test('a long link in a table leaves room for the other columns', () => {
  const html = toHtml('', `|Item|Link|Quantity|\n|-|-|-|\n|Mug|https://${'a'.repeat(200)}|12|`, '');
  const widths = [...html.matchAll(/width: ([\d.]+)%"/g)].map(([, width]) => Number(width));
  expect(widths).toHaveLength(3);
  expect(widths[1]).toBeLessThan(60);
  expect(widths[0]! + widths[1]! + widths[2]!).toBeCloseTo(100, 0);
});

test('a table with twelve months of amounts is printed in landscape, and no amount is broken', () => {
  const row = (first: string, cell: string) => `|${first}|${`${cell}|`.repeat(12)}\n`;
  const text = row('Cost', 'Jan') + row('-', '-:') + row('Rent', '1 234,50 €');
  expect(isLandscape(text)).toBe(true);
  expect(toHtml('', text, '')).toContain('amount">1\u00a0234,50\u00a0€</td>');
  expect(documentXml(text, '')).toContain('w:orient="landscape"');
  expect(isLandscape('|Mug|Price|\n|-|-|\n|Blue|1 234,50 €|')).toBe(false);
});

test('a PDF gets a name that every system allows, and its temporary page is removed', async () => {
  const dir = tempDir();
  mkdirSync(join(dir, 'temp'));
  const printed: string[] = [];
  const host = {
    locale: () => 'en-US',
    path: (name: string) => join(dir, name),
    saveFile: async ({ path = '' }) => {
      expect(path).toBe(join(dir, 'documents', 'Ann Price 1 2 €.pdf'));
      return join(dir, 'out.pdf');
    },
    printPdf: async (file: string) => {
      printed.push(readFileSync(file, 'utf8'));
      if (printed.length > 1) throw new Error('no printer');
      return Buffer.from('%PDF');
    },
  };
  const save = (kind: unknown) => exportDoc(host, log, kind, 'Ann: Price\n 1/2 €?', 'Hello', null);
  expect(await save('pdf')).toEqual({ ok: true, path: join(dir, 'out.pdf') });
  expect(readFileSync(join(dir, 'out.pdf'), 'utf8')).toBe('%PDF');
  expect(printed[0]).toContain('<p>Hello</p>');
  expect(await save('pdf')).toEqual({
    ok: false,
    error: expect.stringMatching(/^Couldn't save it\. Close the file/),
  });
  expect(readdirSync(join(dir, 'temp'))).toEqual([]);
  // The temporary page can't be removed, because a folder has taken its place. The PDF is saved all the same.
  host.printPdf = async (file) => {
    rmSync(file);
    mkdirSync(file);
    return Buffer.from('%PDF');
  };
  expect(await save('pdf')).toMatchObject({ ok: true });
  expect(await save('exe')).toEqual({ ok: false });
  expect(existsSync(join(dir, 'out.exe'))).toBe(false);
});

test.each([
  ['prices.txt', '\ufeffMug 9\r\nBowl 12\r\n', { ok: true, name: 'prices.txt', text: 'Mug 9\nBowl 12\n' }],
  ['excel.csv', Buffer.from('Größe;5 \x80', 'latin1'), { ok: true, name: 'excel.csv', text: 'Größe;5 €' }],
  ['unicode.txt', Buffer.from('\ufeffZoë', 'utf16le'), { ok: true, name: 'unicode.txt', text: 'Zoë' }],
  ['Prices.DOCX', toDocx('Prices', 'Mug', ''), { ok: true, name: 'Prices.DOCX', text: 'Mug' }],
  [
    'renamed.csv',
    'PK\x03\x04\0\0',
    { ok: false, error: expect.stringContaining("There's no text in that file") },
  ],
  ['empty.txt', ' \n', { ok: false, error: expect.stringContaining("There's no text in that file") }],
  [
    'from-google.md',
    `Mug 9\n\n[image1]: <data:image/png;base64,${'iVBORw0KGgo'.repeat(1000)}=>\n`,
    { ok: true, name: 'from-google.md', text: 'Mug 9\n\n[image1]: <data:image/png;base64,…>\n' },
  ],
  [
    'fake.docx',
    'not a zip, just some text',
    { ok: false, error: expect.stringContaining("If it's a Word file, save it again") },
  ],
  [
    'big.txt',
    Buffer.alloc(20 * 1024 * 1024 + 1),
    { ok: false, error: "Couldn't read that file: it's over 20 MB." },
  ],
])('reads %s', async (name, content, expected) => {
  const file = join(tempDir(), name);
  writeFileSync(file, content);
  expect(await readTextFile({ openFile: async () => [file] }, log)).toEqual(expected);
});
