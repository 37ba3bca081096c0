import { expect, test } from 'vitest';
import { isDrawable } from './svg_parts.js';

const svg = (inside: string) => `<svg xmlns="http://www.w3.org/2000/svg">${inside}</svg>`;
/** Each repeats the one before ten times. */
const chain = (tag: string, inside: (before: string) => string) =>
  Array.from({ length: 9 }, (_, i) => `<${tag} id="é${i + 1}">${inside(`é${i}`).repeat(10)}</${tag}>`).join(
    '',
  ) + `<rect fill="url(#é9)" mask="url(#é9)" marker-end="url(#é9)"/>`;
const masked = (before: string) => `<rect mask="url(#${before})"/>`;
const nested = (levels: number) =>
  Array.from({ length: levels }, (_, i) => `<g id="g${i + 1}">${`<use href="#g${i}"/>`.repeat(10)}</g>`).join(
    '',
  );

test.each([
  ['a drawing without repeated parts', '<path d="M0 0L9 9"/>', true],
  ['one that only speaks of them', '<!-- <use> --><text style="font-family:\\5b8b">Ann</text>', true],
  ['a leaf drawn 100 times', `<path id="g0"/>${nested(2)}`, true],
  ['a few kilobytes that draw a billion', `<path id="g0"/>${nested(9)}`, false],
  ['a part that repeats itself', '<g id="a"><use href="#a"/></g>', false],
  ['the same by masks', chain('mask', masked), false],
  [
    'by the paint of a group',
    chain('pattern', (id) => `<g fill="url(#${id})">${'<path/>'.repeat(9)}</g>`),
    false,
  ],
  ['by addresses in other letters', chain('g', (id) => `<use href="#${encodeURIComponent(id)}"/>`), false],
  ...['a)', "a'", 'a#', 'a\\', 'a;'].map((name): [string, string, boolean] => [
    `by ids such as ${name}1`,
    nested(9).replace(/(id="|#)g/g, `$1${name}`),
    false,
  ]),
  ['a leaf with such an id drawn 100 times', nested(2).replace(/(id="|#)g/g, '$1a)'), true],
  [
    'by masks with such ids',
    chain('mask', (id) => `<rect mask="url('#${id}')"/>`).replaceAll('é', 'a)'),
    false,
  ],
  [
    'by a style sheet',
    `<style>${'.a{mask:url(#é1)}'}</style>${chain('mask', () => '<g class="a"/>')}`,
    false,
  ],
  ['letters written as numbers', '<mask id="a"/><g style="mask:u\\72l(#a)"/>', false],
  ['a drawing in the drawing', '<image href="data:image/svg+xml,%3Csvg/%3E"/>', false],
  [
    'what drawing programs write',
    `<style>@import url("f.css?a;b"); .b{fill:url(#c)} .d{clip-path:url(#e)} @font-face{src:url(f.woff)}</style>
     <linearGradient id="c"/><rect id="r" data-name="#1, 50%"/><g data-file="C:\\Logos #2"/>
     <clipPath id="e"><use href="#r"/></clipPath><marker id="m"><path d="M0 0L9 9"/></marker>
     <g class="d" marker-end="url(#m)">${'<path class="b" d="M0 0L9 9z"/>'.repeat(500)}</g>`,
    true,
  ],
])('%s', (_what, inside, shown) => {
  expect(isDrawable(svg(inside))).toBe(shown);
});
