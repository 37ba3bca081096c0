import { expect, test } from 'vitest';
import { picturePrompt } from './picture_prompt.js';
import type { TeamEntry } from './state.js';

test('a picture knows what "our mugs" are', () => {
  const agent = { name: 'Mia', role: 'Image Creator', instr: 'Warm light' } as TeamEntry;
  const job = { task: 'Our mugs on a table', files: [] };
  const prompt = picturePrompt(job, agent, {
    type: 'ecommerce',
    name: 'Juniper & Oak',
    services: 'Speckled mugs, $24',
    facts: 'x'.repeat(5000),
  });
  expect(prompt).toMatch(/^Our mugs on a table\n/);
  expect(prompt).toContain('Speckled mugs');
  expect(prompt.length).toBeLessThan(1200);
});
