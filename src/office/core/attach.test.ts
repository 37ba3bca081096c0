import { expect, test } from 'vitest';
import { MODELS } from './providers.js';
import { canAttach, fileProblem, mimeOf } from './attach.js';

test.each([
  ['Notes.MD', '', 'text/markdown', true],
  ['prices.csv', 'application/vnd.ms-excel', 'text/csv', true],
  ['scan.PDF', '', 'application/pdf', true],
  ['saved from a website.jfif', '', 'image/jpeg', true],
  ['script.py', 'text/x-python', 'text/x-python', true],
  ['book.xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet', undefined, false],
  ['photo.heic', 'image/heic', undefined, false],
  ['constructor', '', '', false],
])('%s can be attached or not', (name, type, mime, ok) => {
  const found = mimeOf({ name, type });
  expect(found).toBe(mime ?? type);
  expect(canAttach(found)).toBe(ok);
});

const [PDF, PNG, GIF, WEBP] = ['application/pdf', 'image/png', 'image/gif', 'image/webp'];

test.each([
  ['a picture agent takes WebP', { img: true }, 'openai', [WEBP], ''],
  ['a picture agent takes no GIF', { img: true }, 'openai', [PNG, GIF], 'can only use PNG or JPG'],
  [
    'a picture agent leaves out none of many',
    { img: true },
    'openai',
    Array<string>(9).fill(PNG!),
    'can use 8 pictures at once',
  ],
  ['the 3D designer takes no PDF', { t3d: true }, 'anthropic', [PDF], 'but not PDFs'],
  ['DeepSeek reads no PDF', {}, 'deepseek', [PDF], "DeepSeek, which can't read PDF files"],
  ['DeepSeek sees no picture', {}, 'deepseek', [PNG], "DeepSeek, which can't look at images"],
  ['Gemini sees pictures but reads no PDF', {}, 'gemini', [PNG, PDF], "can't read PDF"],
  ['ChatGPT reads PDFs only with a model that can', {}, 'openai', [PDF], "ChatGPT, which can't read PDF"],
  ['Claude takes both', {}, 'anthropic', [PDF, GIF], ''],
] as const)('%s', (_what, agent, provider, mimes, says) => {
  const files = mimes.map((mime) => ({ mime }));
  const runsOn = { provider, model: MODELS[provider][0] };
  const problem = fileProblem({ name: 'Ava', img: false, t3d: false, ...agent }, runsOn, files);
  if (says) expect(problem).toContain(says);
  else expect(problem).toBe('');
});
