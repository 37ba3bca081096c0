import { expect, test } from 'vitest';
import type { BusinessType } from '../state.js';
import { MINE, TEMPLATES } from '../templates/index.js';
import { LIBRARY } from './index.js';

/** For each desk, 01 to 16: the number of tasks, and how many of them need pasted text. */
const COUNTS: Record<BusinessType, string> = {
  contractor: '42 43 42 41 42 41 43 30 43 41 41 42 42 30 41 32',
  printing3d: '43 43 32 43 42 41 42 31 32 43 42 31 42 41 31 31',
  realestate: '42 43 31 40 42 32 31 32 31 33 31 31 42 31 31 31',
  ecommerce: '43 44 41 40 42 31 41 32 32 43 41 31 42 31 31 32',
  agency: '32 32 31 41 43 42 32 32 32 32 30 32 42 31 32 31',
};

test.each(Object.entries(COUNTS))('%s: every desk has its ready-made tasks', (type, counts) => {
  const tasks = LIBRARY[type as keyof typeof LIBRARY];
  const desks = Object.keys(TEMPLATES[type as keyof typeof TEMPLATES].agents).sort();
  expect(Object.keys(tasks).sort()).toEqual(desks);
  const found = desks.map((id) => `${tasks[id].length}${tasks[id].filter((t) => t.needsInput).length}`);
  expect(found.join(' ')).toBe(counts);
});

test('a task that needs pasted text ends where the text belongs', () => {
  for (const { title, text, needsInput } of Object.values(LIBRARY).flatMap((t) => Object.values(t).flat())) {
    expect(title.split(' ').length, title).toSatisfy((words: number) => words >= 2 && words <= 6);
    expect(text.split(MINE), title).toHaveLength(2);
    const end = text.split(MINE)[1];
    if (needsInput) expect(end, title).toMatch(/^\n\nPaste [^\n]+ below:\n$/);
    else expect(end, title).toBe('');
    // The task has to mention the pasted text, so that the agent knows what it is.
    expect(text.split(MINE)[0].includes(' below'), title).toBe(needsInput === true);
  }
});
