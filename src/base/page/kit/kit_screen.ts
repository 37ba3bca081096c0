import { finder, folded } from '../../core/find.js';
import { draw, el, type Drawn } from '../draw.js';
import { h } from '../dom.js';
import { dialog, hide } from './dialog.js';
import { tabs } from './choose.js';
import { fileRow, oneOpen, pictureCard, press, running } from './drawn.js';
import { fieldOf } from './form.js';

const GROUPS = [
  { id: 'all', label: 'All', count: 6 },
  { id: 'print', label: 'Print makers', count: 4 },
  { id: 'photo', label: 'Photos', count: 2 },
] as const;
const THINGS = [
  'Vases & lamp shades',
  'Names & signs',
  'Rings',
  'Organizers',
  'Photo reliefs',
  'Lithophanes',
];

/** An example of a big screen such as the 3D Studio: a shelf of cards, one of which can be opened. */
export function exampleScreen(): HTMLElement {
  const search = h('input.input', {
    type: 'search',
    placeholder: 'Search the studio',
    'aria-label': 'Search the studio',
    oninput: show,
  });
  const layer = dialog({
    id: 'kitScreen',
    title: 'A big screen',
    about: 'Ready-made makers. Pick one, fill in a few things.',
    size: 'full',
    search,
    close: hide,
    body: null,
  });
  const body = layer.querySelector('.modal-body')!;
  let group: (typeof GROUPS)[number]['id'] = 'all';
  let open = '';

  function show(): void {
    const choose = (id: typeof group) => {
      group = id;
      open = '';
      show();
    };
    draw(body, tabs('Makers', GROUPS, group, choose), shelf(), open && openEntry(open));
  }

  function shelf(): Drawn {
    const holds = finder(search.value);
    const found = THINGS.filter(
      (name, i) => (group === 'all' || (group === 'photo') === i > 3) && holds(folded(name)),
    );
    return el(
      'div.shelf',
      { hidden: open !== '' },
      el('h3.shelf-title', 'Print makers', el('small', 'Ready-to-print products to sell or give')),
      el(
        'div.cards',
        found.map((name) =>
          pictureCard({
            key: name,
            name,
            about: 'What it makes, in one or two lines.',
            note: '3D print',
            onclick: () => go(name),
          }),
        ),
      ),
    );
  }

  function go(name: string): void {
    open = name;
    show();
  }

  function openEntry(name: string): Drawn {
    return oneOpen({
      back: 'All makers',
      onback: () => go(''),
      wide: [
        el('h2', name),
        fieldOf('Text', el('input', { maxlength: 40 }), 'It stays while all else is drawn again.'),
      ],
      side: el(
        'div.stack',
        running({
          part: 0.4,
          line: 'Raising the code',
          clock: '0:14',
          onstop: () => new Promise((done) => setTimeout(done, 2000)),
        }),
        el(
          'ul.files',
          fileRow(
            'svg',
            'SVG for Cricut Design Space, Silhouette Designer, Inkscape and lasers',
            press('Save a copy', show, 'small'),
          ),
        ),
        press('Make it', show, 'primary block'),
      ),
    });
  }

  show();
  return layer;
}
