import { expect, test } from 'vitest';
import { mdHtml, plainText, unmarked } from './md.js';
import { cpuTime } from '../../base/fixtures/cpu_time.js';

const CASES: [name: string, text: string, html: string][] = [
  ['a heading loses its closing hashes', '# Offer ##  ', '<h2>Offer</h2>'],
  ['deep headings stop at level 4', '##### Notes', '<h4>Notes</h4>'],
  ['seven hashes are no heading', '####### no', '<p>####### no</p>'],
  [
    'lists of different sorts part',
    '5. a\n6) b\n- c\n• d',
    '<ol start="5"><li>a</li></ol>\n<ol start="6"><li>b</li></ol>\n<ul><li>c</li><li>d</li></ul>',
  ],
  ['a paragraph keeps its line breaks', 'Hi Ana,\r\nthanks!\n\nBye', '<p>Hi Ana,<br>thanks!</p>\n<p>Bye</p>'],
  [
    'steps keep their numbers after bullets and blank lines',
    '1. a\n- b\n2. c\n\n3. d\n\n1. e',
    '<ol><li>a</li></ol>\n<ul><li>b</li></ul>\n<ol start="2"><li>c</li><li>d</li><li value="1">e</li></ol>',
  ],
  [
    'a table',
    'Prices\n| Item | Price |\n|:--|--:|\n| **Mug**<br>blue | <b> |\nThanks',
    '<p>Prices</p>\n<div class="md-table"><table><thead><tr><th class="left">Item</th><th class="right">Price</th></tr></thead><tbody><tr><td class="left"><strong>Mug</strong><br>blue</td><td class="right">&lt;b&gt;</td></tr></tbody></table></div>\n<p>Thanks</p>',
  ],
  [
    'boxes to tick',
    '- [ ] Lock up\n- [X] days off\n\n[ ] Lights',
    '<ul><li>☐ Lock up</li><li>[X] days off</li></ul>\n<p>☐ Lights</p>',
  ],
  ['text after a list is a paragraph', '- a\nb', '<ul><li>a</li></ul>\n<p>b</p>'],
  ['a rule stands alone', 'a\n***\nb', '<p>a</p>\n<hr>\n<p>b</p>'],
  [
    'bold and italic',
    '**now** __or__ *never* (*maybe*) **Total: **$5',
    '<p><strong>now</strong> <strong>or</strong> <em>never</em> (<em>maybe</em>) <strong>Total: </strong>$5</p>',
  ],
  [
    'Hebrew and Arabic run from the right',
    '(1) שלום Ann,\n- مرحبا\n\nThanks, דנה',
    '<p dir="rtl">(1) שלום Ann,</p>\n<ul dir="rtl"><li>مرحبا</li></ul>\n<p>Thanks, דנה</p>',
  ],
  ['sums are not italic', '2*3*4 = 24', '<p>2*3*4 = 24</p>'],
  ['a sum keeps its plus', '$900\n+ Tax: $60\n= $960', '<p>$900<br>+ Tax: $60<br>= $960</p>'],
  [
    'a list with pluses stays one',
    '+ Taps\n+ Sinks from $90',
    '<ul><li>Taps</li><li>Sinks from $90</li></ul>',
  ],
  ['an address keeps its underscores', 'x.test/a__b__c', '<p>x.test/a__b__c</p>'],
  ['bold over two lines', '**a\nb**', '<p><strong>a<br>b</strong></p>'],
  [
    'markup from an answer stays text',
    '<img src=x onerror="a(\'b\')"> **<b>**\n[x](javascript:y)',
    '<p>&lt;img src=x onerror=&quot;a(&#39;b&#39;)&quot;&gt; <strong>&lt;b&gt;</strong><br>[x](javascript:y)</p>',
  ],
];

test.each(CASES)('%s', (_name, text, html) => {
  expect(mdHtml(text)).toBe(html);
});

test('a missing answer is empty', () => {
  expect(mdHtml(undefined)).toBe('');
});

test('a preview has no Markdown signs', () => {
  expect(plainText('# Offer\n\nFor **you**:\n- a_b\n---\n2*3\n| Mug | $9 |\n|--|--:|')).toBe(
    'Offer\nFor you:\n- a_b\n2*3\nMug · $9',
  );
});

test('a copied answer has no Markdown signs', () => {
  expect(
    unmarked(
      '## Offer\n\n**Subject:** Hi _Jo_\n\n1. a\n   - *b*\n\n| Mug | Price |\n|--|--:|\n| **Blue** | $9 |\n\n2*3 #1',
    ),
  ).toBe('Offer\n\nSubject: Hi _Jo_\n\n1. a\n   - b\n\nMug\tPrice\nBlue\t$9\n\n2*3 #1');
});

test.each([
  'def __init__(self, *args, **kwargs): f(*args, **kwargs)',
  '2*3*4, 2**3 + 4**5, (2)**3 + (4)**5, a ** b ** c, =A1*(C1 *D1)*2, 10 *12 * 8',
  'Pick a *.stl/*.3mf or *.obj file',
  '#gift #mug, $5*, $6* and 1.5*',
  'Signed: ________ Date: ________',
  'https://x.test/a__b__c',
])('what only looks like a format is copied as it is: %s', (text) => {
  expect(unmarked(text)).toBe(text);
});

test('an answer full of spaces or Markdown signs is formatted quickly', () => {
  const time = cpuTime(() => {
    expect(plainText(`a${'\n '.repeat(100_000)}b`)).toBe('a\nb');
    expect(mdHtml(`# a${'#'.repeat(100_000)} b`)).toMatch(/^<h2>a#+ b<\/h2>$/);
    // U+2028 is a line separator, but isn't shown as a line break.
    for (const sign of ['# ', '- ', '1. '])
      expect(mdHtml(`${sign}${' '.repeat(100_000)}a\u2028b`)).toContain('>a\u2028b</');
  });
  expect(time).toBeLessThan(2000);
});
