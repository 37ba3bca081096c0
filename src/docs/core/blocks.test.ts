import { expect, test } from 'vitest';
import type { Block, Run } from '../../base/core/markdown.js';
import { cpuTime } from '../../base/fixtures/cpu_time.js';
import { blocks } from './blocks.js';

const shown = (runs: Run[]) =>
  runs.map(({ text, bold, italic }) => (bold ? `<b>${text}</b>` : italic ? `<i>${text}</i>` : text)).join('');

function line(block: Block): unknown {
  switch (block.kind) {
    case 'rule':
      return '---';
    case 'table':
      return block.rows.map((cells) => cells.map(shown).join(' | '));
    case 'list':
      return block.items.map(({ number = '-', blocks }) => [number, ...blocks.map(line)]);
    case 'quote':
      return ['>', ...block.blocks.map(line)];
    case 'code':
      return `code: ${block.text}`;
    case 'heading':
      return `heading${block.level}: ${shown(block.runs)}`;
    case 'paragraph':
      return shown(block.runs);
  }
}

const read = (text: string) => blocks(text).map(line);

test.each<[string, unknown[]]>([
  ['## Prices ##\n#### Small', ['heading2: Prices', 'heading4: Small']],
  [
    'Hello\n\nWhat you get:\n- a\n  * b\n      • c\nBye',
    ['Hello', 'heading3: What you get:', [['-', 'a', [['-', 'b', [['-', 'c']]]]]], 'Bye'],
  ],
  ['Hello\nWhat you get:', ['Hello\nWhat you get:']],
  ['It is done. See below:', ['It is done. See below:']],
  [
    '1. One\n  - a\n  more\n2. Two',
    [
      [
        [1, 'One', [['-', 'a']], 'more'],
        [2, 'Two'],
      ],
    ],
  ],
  ['3) three\n\nyear', [[[3, 'three']], 'year']],
  ['***\nTotal\n---', ['---', 'Total', '---']],
  ['**a** b *c*__d__ **e', ['<b>a</b> b <i>c</i><b>d</b> **e']],
  ['Box 60*40*20 mm, lid _x_', ['Box 60*40*20 mm, lid _x_']],
  ['Signed: ______ Date: ______', ['Signed: ______ Date: ______']],
  ['Best regards,\r\nAnna\r\n', ['Best regards,\nAnna']],
  ['> Hi\n> Jo\n\n```text\n*Hi*\n• a\n```', [['>', 'Hi\nJo'], 'code: *Hi*\n• a']],
  [
    'See [our shop](https://x.test/a_b) or <https://x.test>, `a*b`',
    ['See our shop (https://x.test/a_b) or https://x.test, a*b'],
  ],
  [
    'Prices\n| Item | Price |\n|---|--:|\n| Mug \\| cup | **$9** |\n| Bowl |\nThanks',
    ['Prices', ['Item | Price', 'Mug | cup | <b>$9</b>', 'Bowl | '], 'Thanks'],
  ],
  [
    '| Title | Price |\n|---|--:|\n| Mug | Gift for Mom | **$9** |',
    [['Title | Price', 'Mug | Gift for Mom | <b>$9</b>']],
  ],
  ['a | b\nc', ['a | b\nc']],
  ['', []],
])('%j', (text, expected) => {
  expect(read(text)).toEqual(expected);
});

test('a heading with many spaces before a special line break is parsed quickly', () => {
  const text = `# ${' '.repeat(100_000)}a\u2028b`;
  expect(cpuTime(() => expect(read(text)).toEqual(['heading1: a\u2028b']))).toBeLessThan(2000);
});
