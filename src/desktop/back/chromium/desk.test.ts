import { writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, sep } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../../base/fixtures/temp_dir.js';
import { personDesk } from './desk.js';
import { personFolders } from './folders.js';

const AS_PROPOSED = Symbol('as proposed');

test.each([
  ['a new file is saved without a question', 'New.pdf', [AS_PROPOSED], 'New.pdf', 0],
  ['a name that is taken is not proposed', 'Quote.pdf', [AS_PROPOSED], 'Quote (2).pdf', 0],
  ['a sliced file keeps both its endings', 'Cup.gcode.3mf', [AS_PROPOSED], 'Cup (2).gcode.3mf', 0],
  ['a file is replaced after a yes', 'New.pdf', ['Quote.pdf', true], 'Quote.pdf', 1],
  ['after a no, a free name is proposed', 'New.pdf', ['Quote.pdf', false, AS_PROPOSED], 'Quote (2).pdf', 1],
  ['after a no, saving can be canceled', 'New.pdf', ['Quote.pdf', false, null], null, 1],
])('%s', async (_what, name, answers, saved, questions) => {
  const dir = tempDir() + sep;
  for (const taken of ['Quote.pdf', 'Cup.gcode.3mf']) writeFileSync(join(dir, taken), 'work');
  const asked: string[] = [];
  const remaining = [...answers];
  const desk = personDesk(
    async (kind, message, proposed) => {
      if (kind === 'confirm') asked.push(message);
      const answer = remaining.shift();
      return answer === AS_PROPOSED ? proposed : typeof answer === 'string' ? dir + answer : answer;
    },
    async () => {},
  );
  expect(await desk.saveFile({ path: dir + name })).toBe(saved && dir + saved);
  expect(asked).toEqual(Array(questions).fill(expect.stringContaining('Quote.pdf')));
});

test('a file name without a folder is saved in the proposed folder, with the usual ending', async () => {
  const filters = [{ name: 'Word document', extensions: ['docx'] }];
  const saved = (typed: string) =>
    personDesk(
      async () => typed,
      async () => {},
    ).saveFile({ path: join(dir, 'Prices.docx'), filters });
  const dir = tempDir();
  expect(await saved('My prices')).toBe(join(dir, 'My prices.docx'));
  expect(await saved(join(dir, 'other.doc'))).toBe(join(dir, 'other.doc'));
});

test('a proposed name without a folder is proposed in Documents', async () => {
  const desk = personDesk(
    async (_kind, _message, proposed) => proposed,
    async () => {},
  );
  expect(await desk.saveFile({ path: 'Prices.txt' })).toBe(join(personFolders().documents, 'Prices.txt'));
});

test('"~" is the home folder', async () => {
  const desk = personDesk(
    async () => '~/owl.stl',
    async () => {},
  );
  const owl = join(homedir(), 'owl.stl');
  expect(await desk.openFile({})).toEqual([owl]);
  expect(await desk.saveFile({ path: join(tempDir(), 'Owl.stl') })).toBe(owl);
});
