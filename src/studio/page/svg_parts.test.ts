import { expect, test } from 'vitest';
import { isDrawable } from './svg_parts.js';

const svg = (inside: string) => `<svg xmlns="http://www.w3.org/2000/svg">${inside}</svg>`;
const nested = (levels: number) =>
  Array.from({ length: levels }, (_, i) => `<g id="g${i + 1}">${`<use href="#g${i}"/>`.repeat(10)}</g>`).join(
    '',
  );

test.each([
  ['a drawing without repeated parts', '<path d="M0 0L9 9"/>', true],
  ['a leaf drawn 100 times', `<path id="g0"/>${nested(2)}`, true],
  ['a few kilobytes that draw a billion', `<path id="g0"/>${nested(9)}`, false],
  ['a part that repeats itself', '<g id="a"><use href="#a"/></g>', false],
])('%s', (_what, inside, shown) => {
  expect(isDrawable(svg(inside))).toBe(shown);
});
