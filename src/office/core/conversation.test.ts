import { expect, test } from 'vitest';
import { CUT_NOTE } from '../../ai/core/request.js';
import { followUpPrompt, history, withRest } from './conversation.js';
import { forYou, received } from './for_you.js';
import type { InboxItem } from './state.js';

const item = (more: Partial<InboxItem>): InboxItem => ({
  uid: 'a',
  id: '01',
  task: 'Write a reply',
  files: [],
  text: 'Hello',
  at: 0,
  ...more,
});

test("the agent reads the whole conversation, with the owner's edits in the latest answer", () => {
  const turns = [
    { ask: 'Shorter', answer: 'Hi', at: 1, cost: 0 },
    { ask: 'Warmer', answer: 'Hi friend', at: 2, cost: 0 },
  ];
  expect(history(item({ first: 'Hello', turns, text: 'Hi dear friend' }))).toBe(
    "[The owner's request]\nWrite a reply\n\n[Your answer]\nHello\n\n[The owner]\nShorter\n\n[You]\nHi\n\n" +
      '[The owner]\nWarmer\n\n[You]\nHi dear friend',
  );
  expect(followUpPrompt(item({ files: ['a.pdf'] }), 'In Spanish', [])).toContain(
    "can't read them anymore: a.pdf.",
  );
  expect(followUpPrompt(item({ kindNote: 'listing' }), 'Shorter', [])).toMatch(
    /Etsy takes a title of 1 to 140 characters and 13 tags of up to 20 characters each\. TikTok Shop .* no tags\.$/,
  );
  expect(followUpPrompt(item({ files: ['a.pdf'] }), 'In Spanish', [{ name: 'a.pdf' }])).toContain(
    "\n\n[The owner's new message]\nIn Spanish\n\nReply to",
  );
});

test('a very long conversation keeps its start and its end', () => {
  const text = 'x'.repeat(35_000) + 'y'.repeat(35_000);
  const long = history(item({ text }));
  const [start, end] = long.split('\n\n[... earlier messages shortened ...]\n\n');
  expect(start).toHaveLength(15_000);
  expect(end).toBe('x'.repeat(5_000) + 'y'.repeat(35_000));
});

const START = 'Two things.\n<send>\n1. Tuning: $165\n2. Pitch';
const END = 'raise: $85\nTotal: $250\n</send>\nCheck the tax.';

test.each([
  ['repeating the unfinished line', START, `<rest>\n2. Pitch ${END}`],
  ['in the middle of the line', START, `<rest>\n<send>\n${END}`],
  ['below an opening tag', START, `<send>\n<rest>\n${END}`],
  ['below a line in bold', START, `**<rest>**  \n2. Pitch ${END}`],
  ['below a line of its own', START, `Here is the rest:\n\n<rest>\n${END}\n</rest>`],
  ['within the notes', `${START} ${END.replace(' the tax.', '')}`, '<rest>\nCheck the tax.'],
])('the rest of an answer that was cut off joins its beginning: %s', (_, start, rest) => {
  const first = received(`${start}\n\n${CUT_NOTE}`, 'Estimate', false);
  expect(followUpPrompt(item({ text: first }), 'Continue', [])).toContain('only what is missing');
  expect(forYou(received(withRest(first, rest), 'Estimate', false))).toMatchObject({
    work: '1. Tuning: $165\n2. Pitch raise: $85\nTotal: $250',
    notes: 'Two things.\n\nCheck the tax.',
  });
});

test('the rest also joins a cut-off answer for the owner, but a complete new version replaces it', () => {
  const first = `Buy:\n- felt\n- pi\n\n${CUT_NOTE}`;
  expect(withRest(first, `<rest>\n- pins\n- wire\n\n${CUT_NOTE}`)).toBe(
    `Buy:\n- felt\n- pins\n- wire\n\n${CUT_NOTE}`,
  );
  expect(withRest(first, 'Buy: felt')).toBe('Buy: felt');
  expect(followUpPrompt(item({}), 'Continue', [])).not.toContain('<rest>');
});
