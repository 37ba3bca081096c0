import { expect, test } from 'vitest';
import { h } from './dom.js';

test('h builds an element from a short form, props and children', () => {
  const clicks: string[] = [];
  const button = h(
    'button.icon#first.cut-btn#cutBtn',
    {
      text: '<b>x</b>',
      class: ' more  looks ',
      disabled: false,
      title: null,
      'data-n': 0,
      onclick: () => clicks.push('x'),
    },
    [' & ', [0, null, false, h('i.z', 'y')]],
  );
  button.click();
  expect(button.outerHTML).toBe(
    '<button id="cutBtn" class="icon cut-btn more looks" data-n="0">&lt;b&gt;x&lt;/b&gt; &amp; 0<i class="z">y</i></button>',
  );
  expect(clicks).toEqual(['x']);
});

test.each(['.card', '#one', 'my-tag.card', 'p.'])(
  'h builds a plain div for the invalid short form %s',
  (what) => {
    const { tagName, id, className } = h(what);
    expect([tagName, id, className]).toEqual(['DIV', '', '']);
  },
);
