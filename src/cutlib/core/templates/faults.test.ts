import { beforeAll, expect, it } from 'vitest';
import { readFonts } from '../../back/fonts.js';
import { faultsOf, templates } from '../../fixtures/faults.js';
import { render } from '../render.js';
import { setFontBytes } from '../text.js';

beforeAll(() => setFontBytes(readFonts()));

/** Words that once ran into a hole, an edge or their neighbours: tall, short or with long tails. */
it.each<[string, Record<string, string>]>([
  ['key-heart-name', { name: 'Mom' }],
  ['key-heart-name', { name: 'Jayden' }],
  ['val-heart-two-names', { a: 'Mia', b: 'Peggy', font: 'pacifico' }],
  ['val-heart-gift-tag', { to: 'Max' }],
  ['val-linked-hearts', { a: 'A', b: 'W' }],
  ['pet-bone-tag', { name: 'Peggy' }],
  ['pet-dog-mom', { line1: 'Happy', line2: 'Enjoy' }],
  ['ear-teardrop-cutout', {}],
  ['xmas-round-gift-tag', { top: 'Happy', name: 'Max', font: 'pacifico' }],
  ['xmas-nice-list-ornament', { top: 'Zoë' }],
  ['bday-first-birthday-topper', { font: 'bebas' }],
  ['xmas-bell-name', { name: 'Peggy', font: 'pacifico' }],
  ['school-pencil-name', { name: 'Ms. Rivera' }],
  ['mom-kids-names', { words: 'Nana' }],
  ['mom-mama-heart', { words: 'Mommy', font: 'luckiest-guy' }],
  ['decal-water-tracker', { words: 'Enjoy' }],
  ['home-room-label', { line1: 'Happy', line2: 'Enjoy' }],
  ['home-wash-hands', { line1: 'Love', line2: 'Thank you', font: 'pacifico' }],
  ['wed-table-number', { word: 'Mommy', font: 'pacifico' }],
  ['wed-place-card', { name: 'Olivia Carter' }],
  ['fall-place-card', { name: 'Max', font: 'luckiest-guy' }],
])('%s with %j comes off the cutter as it was drawn', (id, values) => {
  const template = templates.find((one) => one.id === id)!;
  expect(faultsOf(template, values)).toEqual([]);
});

it('tells of lines that get too thin for a blade', () => {
  const words = { name: 'Olivia Carter', font: 'great-vibes' };
  expect(render('wed-place-card', words, { size: 90 }).warnings).toEqual([]);
  expect(render('wed-place-card', words, { size: 50 }).warnings).toEqual([
    expect.stringContaining('very thin'),
  ]);
});
