import { expect, test } from 'vitest';
import { CUT_NOTE, NO_SEARCH_NOTE } from '../../ai/core/request.js';
import { asWritten, edited, forYou, mayHoldNotes, readable, received } from './for_you.js';

const item = (text: string) => ({ uid: 'a', id: '01', task: 'Price it for Ann', files: [], text, at: 0 });

const ANN = 'Hi Ann,\n\nFor you: 10% off (check).\n\nBefore you send it, measure it.';

test.each([
  ['as it was asked for', `<send>\n${ANN}\n</send>\n\n- She owes $30.`, ANN, '- She owes $30.'],
  ['nothing but the text', `<send>\n${ANN}\n</send>`, ANN, ''],
  [
    'talk around it',
    `Yes, labor is taxed.\n\nHere's the reply:\n\n---\n<send>${ANN}</send>\n---\n**For you:**\n- Call her.`,
    ANN,
    'Yes, labor is taxed.\n\n- Call her.',
  ],
  [
    'tags set as code or in bold',
    `**\\<Send to="Ann">**\n${ANN}\n\`</ send >\`\nCall her.`,
    ANN,
    'Call her.',
  ],
  ['all on one line', "Here's the text: <send>Hi Ann!</send> **For you:** Call her.", 'Hi Ann!', 'Call her.'],
  ['a block of code around them', `\`\`\`\n<send>\n${ANN}\n</send>\n\`\`\``, ANN, ''],
  [
    'a page in code',
    '```html\n<send>\n<p>Hi</p>\n</send>\n```\nUpload it.',
    '```html\n<p>Hi</p>\n```',
    'Upload it.',
  ],
  ['bold words beside a tag', '<send>**Estimate** for\n**Ann**</send>', '**Estimate** for\n**Ann**', ''],
  [
    'several texts',
    "Pick one.\n\nSure! Here are three replies:\n\n**Option 1**\n<send>\nHi!\n</send>\nShort.\n\nHere's a longer one:\n<send>\nHello!\n</send>\n\n## Text message\n<send>\nHey!\n</send>\nShortest.",
    '**Option 1**\n\nHi!\n\n---\n\nHello!\n\n## Text message\n\nHey!',
    'Pick one.\n\n**Option 1**\n\nShort.\n\n## Text message\n\nShortest.',
  ],
  ['notes above the closing tag', `<send>\n${ANN}\n\n**For you:**\n* Call her.\n</send>`, ANN, '* Call her.'],
  ['notes below a Chinese colon', `<send>\n${ANN}\n\nFor you：\nCall her.\n</send>`, ANN, 'Call her.'],
  [
    'a part "For you:" of its own',
    '<send>\nBaker wanted\n\nFor you:\n- $22 an hour\n</send>\nFor you:\nI guessed the pay.',
    'Baker wanted\n\nFor you:\n- $22 an hour',
    'I guessed the pay.',
  ],
  [
    'its title above it',
    "Here's the invoice:\n\n# INVOICE #1042\n\n<send>\nDeck: $400\n</send>",
    '# INVOICE #1042\n\nDeck: $400',
    '',
  ],
  [
    'what the owner asked above it',
    '**Labor is taxed**\n\n<send>\nDeck: $400\n</send>',
    'Deck: $400',
    '**Labor is taxed**',
  ],
  ['cut off', `<send>\n${ANN}\n\n${CUT_NOTE}`, ANN, CUT_NOTE],
  [
    'never closed, with the notes below their line',
    `<send>\n${ANN}\n\n**For you:**\nCall her.`,
    ANN,
    'Call her.',
  ],
  [
    'closed by a second opening',
    '<send>\nHi Ann!\n\nBest,\nMia\n<send>\n\n**For you:** Call her.',
    'Hi Ann!\n\nBest,\nMia',
    'Call her.',
  ],
])('%s', (_, answer, work, notes) => {
  const kept = received(answer, '', false);
  expect(forYou(kept)).toEqual({ work, notes, isMarked: true });
  // This is what the owner reads, and what earlier versions of Pelmora can still split.
  expect(readable(kept)).toBe(notes ? `${work}\n\nFor you:\n${notes}` : work);
  expect(received(asWritten(kept), '', false)).toBe(kept);
  // The text contains "For you: 10% off", which might be a note to the owner.
  expect(mayHoldNotes(item(kept))).toBe(work.includes(ANN));
});

const JOB = '**Baker wanted:**\n\n**For you:**\n- $22 an hour\n\n**Apply:**\nCall us.';

test.each([
  ['never closed', 'Yes.\n\n<send>\nHi Ann!\n\nBest,\nMia', 'Hi Ann!\n\nBest,\nMia', 'Yes.'],
  ['never opened', "Here's the reply:\n\n---\n\nHi Ann!\n</send>\nCall her.", 'Hi Ann!', 'Call her.'],
  [
    'never opened, and no letter',
    'I added 40%.\n\n- Mug: $9\n</send>\nCall her.',
    'I added 40%.\n\n- Mug: $9',
    'Call her.',
  ],
  ['no tags', 'Hi Ann!\n\n---\n\n### For you:\n* Call her.', 'Hi Ann!', '* Call her.'],
  ['no tags around a job ad', `${JOB}\n\n**For you:** I guessed the pay.`, JOB, 'I guessed the pay.'],
])('the owner is asked to read the text first if a tag is missing: %s', (_, answer, work, notes) => {
  const text = received(answer, 'Write a job ad', false);
  expect(forYou(text)).toEqual({ work, notes });
  expect(readable(text)).toBe(`${work}\n\nFor you:\n${notes}`);
  expect(forYou(edited(text, `${work} Today.`))).toEqual({ work: `${work} Today.`, notes });
  expect(mayHoldNotes({ ...item(text), edited: true })).toBe(work !== JOB);
});

test("an answer without tags is saved unchanged, and Pelmora's own notes are for the owner", () => {
  const answer = `Hi Ann!\n\nBest,\nMia\n\n${NO_SEARCH_NOTE}`;
  expect(received(answer, '', false)).toBe(answer);
  expect(forYou(answer)).toEqual({ work: 'Hi Ann!\n\nBest,\nMia', notes: NO_SEARCH_NOTE });
  expect(received('<send>\n</send>\nNothing to send.', '', false)).toBe('Nothing to send.');
});

test('texts for others have no source marks, unless they list their sources', () => {
  const work = (text: string) => forYou(received(`<send>\n${text}\n</send>`, '', true)).work;
  expect(
    work('You need a permit [1][2], too. It costs $40 ([a.gov](https://a.gov/?utm_source=openai)).'),
  ).toBe('You need a permit, too. It costs $40.');
  expect(work('You need: ([a.gov](https://a.gov/?utm_source=openai))\n- a permit')).toBe(
    'You need:\n- a permit',
  );
  const article = 'Clay is back [1].\n\nSources:\n1. https://clay.example';
  expect(work(article)).toBe(article);
  expect(work('Most towns say [1] in June. It costs $4 [1]–$6 [2]. [1] Hours: 9 to 5')).toBe(
    'Most towns say in June. It costs $4–$6. Hours: 9 to 5',
  );
  expect(work('Buyers say "it lasts [1]" and *"it shines [2]"*—"every day [3]".')).toBe(
    'Buyers say "it lasts" and *"it shines"*—"every day".',
  );
  const toFillIn =
    'A box of [4] x [6] in, [9]" high, for [25] pieces takes [2]-[3] days, or in [2] Tagen. Guests: [9]';
  expect(work(toFillIn)).toBe(toFillIn);
});

test("the owner's edits change the text for others and keep the notes", () => {
  const kept = received(`<send>\n${ANN}\n</send>\nCall her.`, '', false);
  const edits = (text: string) => forYou(edited(kept, text));
  expect(edits('For you:\na mug')).toMatchObject({ work: 'For you:\na mug', notes: 'Call her.' });
  // Unsaved edits from an earlier version include the notes.
  expect(edits(readable(kept).replace('10%', '5%'))).toMatchObject({
    work: ANN.replace('10%', '5%'),
    notes: 'Call her.',
  });
  expect(edited('Hi Ann', 'Hi Anna')).toBe('Hi Anna');
  const ad = 'Baker wanted\n\nFor you:\n$22 an hour';
  expect(forYou(edited('Baker wanted', ad))).toMatchObject({ work: ad, notes: '' });
});
