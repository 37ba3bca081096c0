import { expect, test } from 'vitest';
import { forYou } from './for_you.js';
import { goesOut } from './letters.js';

test.each([
  ['Dear Jo\n\n---\n\n### For you:\n* A gap', 'Dear Jo', '* A gap'],
  ['Dear Jo\n\n**For you:** A gap\n\nA date', 'Dear Jo', 'A gap\n\nA date'],
  ['Dear Jo\n\nFor you:\n', 'Dear Jo', ''],
  ['A gift\nFor you:\na mug\n\nFor you:\nA gap', 'A gift\nFor you:\na mug', 'A gap'],
  ['Dear Jo\n\nFor you: 10% off\n\nNote: I guessed.', 'Dear Jo\n\nFor you: 10% off\n\nNote: I guessed.', ''],
  ['For you:\nNothing to send yet', 'For you:\nNothing to send yet', ''],
])(
  'an answer that was kept as it came is parted by "For you:", and by nothing else: %j',
  (text, work, notes) => {
    expect(forYou(text)).toEqual({ work, notes });
  },
);

test.each([
  ['Write a Facebook post', 'Ghosts are here!', true],
  ['tell ann', 'Hi Ann, the porch is $900.', true],
  ['Check it', '**Problems**\n- Tax\n\n## Corrected estimate\n$900', true],
  ['What do deck boards cost?', 'Cedar costs about $5 a foot.', false],
  ['Compare them', 'Cedar lasts.\n\n## What a fair quote should name\n- Tax', false],
])('%s: whether others read it', (task, work, isOut) => {
  expect(goesOut(task, work)).toBe(isOut);
});
