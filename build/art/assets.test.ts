/*
 * Builds a table of expected widths and heights from the office's own data, reads the real size of
 * each listed picture from disk, and compares both tables at once, so that a failure shows all
 * wrong sizes together.
 */
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { PEOPLE } from '../../src/office/core/people.js';
import { MAP_H, MAP_W } from '../../src/office/core/routes.js';
import { SPRITES } from '../../src/office/core/sprites.js';

const PAGE = join(import.meta.dirname, '../../src/office/page');

/** If the places of people or the sizes of their pictures have changed, this fails until `npm run art` has run. */
test('the committed pictures have the sizes that the room reckons with', async () => {
  const expected: Record<string, [w: number, h: number]> = { 'assets/plate.webp': [MAP_W, MAP_H] };
  for (const [id, { w, h, cut }] of Object.entries(PEOPLE)) {
    // `cut` splits a person's height: with h 50 and cut 20, the head is 20 high and the body 30.
    expected[`assets/people/${id}_head.png`] = [w, cut];
    expected[`assets/people/${id}_body.png`] = [w, h - cut];
  }
  // Frames lie side by side, so four frames of 20 pixels need a file 80 wide.
  for (const sheets of Object.values(SPRITES))
    for (const { file, frames, fw, fh } of Object.values(sheets)) expected[file] = [frames * fw, fh];

  const found: typeof expected = {};
  for (const file of Object.keys(expected)) {
    const { width, height } = await sharp(join(PAGE, file)).metadata();
    found[file] = [width, height];
  }
  expect(found).toEqual(expected);
});
