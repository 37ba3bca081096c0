import { expect, test } from 'vitest';
import { forYou } from './for_you.js';

test.each([
  ['Dear Jo,\nthanks!\n\nFor you:\n- Check the price', 'Dear Jo,\nthanks!', '- Check the price'],
  ['Dear Jo\n\n---\n\n**For you:**\nA gap', 'Dear Jo', 'A gap'],
  ['Hi\n\n## For you\nA gap', 'Hi', 'A gap'],
  ['A gift\nFor you:\na mug\n\nFor you:\nA gap', 'A gift\nFor you:\na mug', 'A gap'],
  ['We made it for you: a mug\nfor you and me', 'We made it for you: a mug\nfor you and me', ''],
  ['For you:\nNothing to send yet', 'For you:\nNothing to send yet', ''],
  ['Dear Jo\n\nFor you:\n', 'Dear Jo', ''],
  ['Dear Jo\n\n**For you:** A gap\n\n- And one more', 'Dear Jo', 'A gap\n\n- And one more'],
  ['Dear Jo\n\nFor you: 10% off.\n\nWarmly, Ann', 'Dear Jo\n\nFor you: 10% off.\n\nWarmly, Ann', ''],
])('%j', (text, work, notes) => {
  expect(forYou(text)).toEqual({ work, notes });
});
