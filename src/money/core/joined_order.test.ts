import { expect, test } from 'vitest';
import { canonical } from '../../sync/core/records.js';
import { joined } from './joined_order.js';
import type { OrderStatus } from './orders.js';

type Side = Record<string, unknown>;

/** "done 2" is a step by hand, "shipped 3 file" one that an orders file told. The last one is where the order is. */
function on(...steps: string[]): Side {
  const history = steps.map((step) => {
    const [s, at, file] = step.split(' ') as [OrderStatus, string, string?];
    return { s, at: Number(at), ...(file && { file: true }) };
  });
  return { status: history.at(-1)!.s, history };
}
const items = (...names: string[]) => ({ items: names.map((name) => ({ name, qty: 1, productId: name })) });
const plates = (...states: string[]) =>
  states.map((state, i) => ({ id: `pl00000000000${i}`, state, ...(state !== 'todo' && { print: `${i}` }) }));
const VASE = [{ kind: 'spools', id: 'sp', amount: 100 }];
const START = { source: 'etsy', ref: '8001', taken: [], ...items('Vase'), ...on('new 1 file') };
const typed = { byHand: ['discount'], refunded: 0 };

/** What both had, what each has by now, and what it comes to. Without a first one, each took the order in by itself. */
test.each<[string, Side | null, Side, Side, Side]>([
  [
    'canceled and shipped',
    {},
    on('new 1 file', 'cancelled 2'),
    { ...on('new 1 file', 'shipped 3'), taken: VASE },
    {
      status: 'shipped',
      taken: VASE,
      doubts: { '3 shipped': expect.stringContaining('canceled on one computer') },
    },
  ],
  [
    'canceled, and shipped by a file that may not know it yet',
    {},
    { ...on('new 1 file', 'cancelled 2'), byHand: ['status'] },
    on('new 1 file', 'shipped 3 file'),
    { status: 'cancelled', byHand: ['status'], taken: [] },
  ],
  [
    'canceled by hand and then by a file, with a merge between them that had it as shipped',
    on('new 1 file', 'shipped 2'),
    on('new 1 file', 'shipped 2', 'cancelled 4 file'),
    { ...on('new 1 file', 'shipped 2', 'cancelled 3'), status: 'shipped' },
    { status: 'cancelled', byHand: ['status'] },
  ],
  [
    'canceled again by who knew that it was made, while the other still asks',
    { ...on('new 1 file', 'printing 2', 'cancelled 3 file'), doubts: { '2 printing': 'Why?', made: 'Why?' } },
    { note: 'Gift' },
    { ...on('new 1 file', 'printing 2', 'cancelled 4'), doubts: { made: 'Why?' } },
    { status: 'cancelled', doubts: expect.not.objectContaining({ '2 printing': 'Why?' }) },
  ],
  [
    'taken back and finished',
    on('new 1 file', 'packed 2'),
    on('new 1 file', 'packed 2', 'printing 3'),
    on('new 1 file', 'packed 2', 'new 4', 'done 5'),
    { status: 'done' },
  ],
  [
    'finished, and shipped by a file that takes no stock',
    {},
    { ...on('new 1 file', 'done 2'), taken: VASE },
    on('new 1 file', 'shipped 3 file'),
    { status: 'shipped', taken: VASE },
  ],
  [
    'finished, and its items changed',
    {},
    { ...on('new 1 file', 'done 2'), taken: VASE },
    { ...items('Lamp'), byHand: ['items'] },
    // My shop knows what a lamp takes.
    { status: 'done', ...items('Lamp'), unsettled: true },
  ],
  [
    'named by one file, counted by the other',
    null,
    items('Etsy order (1 item)'),
    { ...on('new 1 file', 'done 2'), taken: VASE },
    { status: 'done', ...items('Vase'), taken: VASE },
  ],
  [
    'a plate printed on each',
    { file: { plates: plates('todo', 'todo', 'todo') } },
    { file: { plates: plates('printed', 'todo', 'todo') }, prints: { 0: VASE } },
    { file: { plates: plates('todo', 'printed', 'printing') }, prints: { 1: VASE } },
    { file: { plates: plates('printed', 'printed', 'printing') }, prints: { 0: VASE, 1: VASE } },
  ],
  [
    'a note typed on each',
    {},
    { note: 'Ava', written: { note: [5] } },
    { note: 'Eva', written: { note: [7] } },
    { note: 'Eva', doubts: { 'note 5': 'Another computer had the note "Ava".' } },
  ],
  [
    'other fields corrected on each',
    {},
    { byHand: ['items'], ...items('Lamp') },
    { byHand: ['shipping'], shipping: 3 },
    { byHand: ['items', 'shipping'], ...items('Lamp'), shipping: 3 },
  ],
  [
    'a doubt that was settled on one',
    { doubts: { made: 'Why?' } },
    { doubts: { made: '' } },
    { doubts: { made: 'Why?' }, note: 'Gift' },
    { doubts: { made: '' }, note: 'Gift' },
  ],
  [
    'a name changed, and shipped',
    null,
    { note: 'Eva', codes: ['Eva'], byHand: ['note'] },
    { note: 'Ava', codes: ['Ava'], ...on('new 1 file', 'shipped 2') },
    { note: 'Eva', codes: ['Eva'], status: 'shipped' },
  ],
  ...(
    [
      ['comes on top of a typed discount', { ...typed, discount: 3 }, 13],
      ['is the typed discount', { ...typed, discount: 10 }, 10],
      ['is in what was typed after it', { ...typed, discount: 12, refunded: 10 }, 12],
    ] as const
  ).map(([how, here, discount]): [string, null, Side, Side, Side] => [
    `a refund that only one knows ${how}`,
    null,
    here,
    { discount: 10, refunded: 10, processingActual: 1 },
    { discount, processingActual: 1 },
  ]),
])('%s: the order is the same, whoever is asked first', (_how, base, here, there, expected) => {
  const before: Side = { ...START, ...base };
  const isNew = (order: object, field: string) =>
    canonical(((order as Side)[field] ?? null) as null) !== canonical((before[field] ?? null) as null);
  const [a, b] = [here, there].map((side) => ({ ...before, ...side, id: 'or1' })) as [never, never];
  for (const [one, other] of [
    [a, b],
    [b, a],
  ] as const)
    expect(joined<never>(one, other, base ? isNew : undefined)).toMatchObject(expected);
});
