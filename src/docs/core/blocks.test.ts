import { expect, test } from 'vitest';
import { blocks, type Run } from './blocks.js';
import { cpuTime } from '../../base/fixtures/cpu_time.js';

const shown = (runs: Run[]) =>
  runs.map(({ text, mark }) => (mark ? `<${mark}>${text}</${mark}>` : text)).join('');

const read = (markdown: string) =>
  blocks(markdown).map((block) => {
    if (block.kind === 'rule') return '---';
    if (block.kind === 'table') return block.rows.map((cells) => cells.map(shown).join(' | '));
    const about = 'level' in block ? block.level : 'indent' in block ? block.indent : '';
    return `${block.kind}${'number' in block ? block.number : about}: ${shown(block.runs)}`;
  });

test.each([
  ['## Prices ##\n#### Small', ['heading2: Prices', 'heading3: Small']],
  [
    'Hello\n\nWhat you get:\n- a\n  * b\n      • c',
    ['paragraph: Hello', 'heading3: What you get:', 'bullet0: a', 'bullet1: b', 'bullet1: c'],
  ],
  ['Hello\nWhat you get:', ['paragraph: Hello\nWhat you get:']],
  ['It is done. See below:', ['paragraph: It is done. See below:']],
  ['3) three\n1234. year', ['number3: three', 'paragraph: 1234. year']],
  ['***\n* * *', ['---', 'bullet0: * *']],
  ['**a** b *c*__d__ **e', ['paragraph: <bold>a</bold> b <italic>c</italic><bold>d</bold> **e']],
  ['Box 60*40*20 mm, lid _x_', ['paragraph: Box 60*40*20 mm, lid _x_']],
  ['Signed: ______ Date: ______', ['paragraph: Signed: ______ Date: ______']],
  ['Best regards,\r\nAnna\r\n', ['paragraph: Best regards,\nAnna']],
  [
    'Prices\n| Item | Price |\n|---|--:|\n| Mug | **$9** |\n| Bowl |\nThanks',
    ['paragraph: Prices', ['Item | Price', 'Mug | <bold>$9</bold>', 'Bowl | '], 'paragraph: Thanks'],
  ],
  ['a | b\nc', ['paragraph: a | b\nc']],
  ['', []],
])('%j', (markdown, expected) => {
  expect(read(markdown)).toEqual(expected);
});

test('blanks before a line that no page breaks are read at once', () => {
  const text = `# ${' '.repeat(100_000)}a\u2028b`;
  expect(cpuTime(() => expect(read(text)).toEqual(['heading1: a\u2028b']))).toBeLessThan(2000);
});
