import { expect, test } from 'vitest';
import { oneOfSeveral, picturePrompt } from './picture_prompt.js';
import type { TeamEntry } from './state.js';

test('the prompt for a picture has the products and the phone number of the business', () => {
  const agent = { name: 'Mia', role: 'Image Creator', instr: 'Warm light' } as TeamEntry;
  const job = { task: 'Our mugs on a table', files: [] };
  const prompt = picturePrompt(job, agent, {
    type: 'ecommerce',
    name: 'Juniper & Oak',
    services: 'Speckled mugs, $24',
    facts: 'Tea bowl $124\n'.repeat(500),
    contact: 'Call 555-0134',
    hours: 'Sat 9 to 5',
    avoid: 'No "handmade"',
  });
  expect(prompt).toMatch(/^Our mugs on a table\n/);
  for (const told of ['Speckled mugs', '555-0134', 'Sat 9 to 5', 'Never say or promise: No "handmade"'])
    expect(prompt).toContain(told);
  expect(prompt.length).toBeLessThan(1900);
  expect(prompt).not.toMatch(/\$12\b/);
});

test.each([
  ['Three ideas for a sale flyer', true],
  ['Make 3 different pictures of our vase', true],
  ['Put these two pictures side by side', false],
  ['Three mugs on a table', false],
  ['A poster with 3 pictures of cats', false],
])('whoever asks for several pictures hears that each task makes one: %s', (task, told) => {
  expect(oneOfSeveral(task) !== '').toBe(told);
});
