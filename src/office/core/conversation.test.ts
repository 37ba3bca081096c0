import { expect, test } from 'vitest';
import { followUpPrompt, history } from './conversation.js';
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
