/*
 * Checks that merging one order from two computers gives the expected result whichever side comes
 * first. Each row of the table names a case, gives what differs on each side and lists the fields
 * expected afterwards. The helpers turn short words such as "shipped 3 file" into history, items
 * and plates, and the test body lays each side over the common order `START`. It merges in both
 * directions, compares the result with the row, compares the questions to the seller where the row
 * has `asked`, and then merges with one side again to show that the result is stable.
 */
import { expect, test } from 'vitest';
import { doubtsOf, mergeOrders } from './merge_orders.js';
import { pickKey } from './match.js';
import type { OrderStatus } from './orders.js';

/**
 * A side holds just the fields that matter to its row. The merge reads it through `asShopOrder`,
 * which turns a missing `codes` into an empty list and a missing `file` into null.
 */
type Side = Record<string, unknown>;

/**
 * Returns an order's steps. "done 2" is a step by the seller at the time 2, and "shipped 3 file" one from an orders
 * file. The last one is the order's status.
 */
function on(...steps: string[]): Side {
  const history = steps.map((step) => {
    const [s, at, how] = step.split(' ') as [OrderStatus, string, string?];
    // The optional third word becomes the name of a flag: "shipped 3 file" gives { s: 'shipped',
    // at: 3, file: true }. Without it `how` is undefined, and spreading that adds no key.
    return { s, at: Number(at), ...(how && { [how]: true }) };
  });
  // At least one step is needed, as an empty history has no last step to read. A row can still
  // replace the status after spreading the result: one history ends with "cancelled 3" while its
  // status is "shipped".
  return { status: history.at(-1)!.s, history };
}
/**
 * The name doubles as the product id, so each item counts as linked. Rows that need another
 * product replace `productId`.
 */
const items = (...names: string[]) => ({ items: names.map((name) => ({ name, qty: 1, productId: name })) });
/** A vase and a lamp that are linked to these products. */
const linked = (...products: string[]) => ({
  items: items('Vase', 'Lamp').items.map((item, i) => ({ ...item, productId: products[i] })),
});
/**
 * The id ends in the index, so plates at the same place on both sides are merged as one plate. The
 * print is named by the index too, which ties the first plate to an entry such as `used: { 0: VASE
 * }`. A plate still to do has no print.
 */
const plates = (...states: string[]) =>
  states.map((state, i) => ({ id: `pl00000000000${i}`, state, ...(state !== 'todo' && { print: `${i}` }) }));
/**
 * Serves as the entry of a print and of finishing. If both sides have an entry for the same cause,
 * the larger sum of `amount` stays, so this one with 100 replaces an empty list, which sums to 0.
 */
const VASE = [{ kind: 'spools', id: 'sp', amount: 100 }];
const DONE = { finishing: VASE };
/**
 * `toMatchObject` ignores keys that a row doesn't list, so the absence of this entry needs a
 * matcher of its own. Other entries pass, for instance the same lines kept under
 * `OUTDATED_FINISHING` after the items changed.
 */
const UNFINISHED = expect.not.objectContaining(DONE);
/**
 * A key in a row replaces the whole value here, so a row with `used` or `items` must give it
 * completely.
 */
const START = { source: 'etsy', ref: '8001', used: {}, ...items('Vase'), ...on('new 1 file') };
/**
 * The refund rows spread this and merge it with a side that knows a refund of 10. A typed 3
 * becomes 13, and a typed 10 stays 10. A typed 12 also stays, because that row sets `refunded` to
 * 10 and so already knew the refund.
 */
const typed = { byHand: ['discount'], refunded: 0 };

/** What each computer has, and the merged order. `asked`: the order's doubts. */
test.each<[string, Side, Side, Side & { asked?: unknown[] }]>([
  [
    'canceled and shipped',
    on('new 1 file', 'cancelled 2'),
    { ...on('new 1 file', 'shipped 3'), used: DONE },
    { status: 'shipped', used: DONE, asked: [expect.stringContaining('canceled on one computer')] },
  ],
  [
    'canceled, and shipped by a file that may not know it yet',
    { ...on('new 1 file', 'cancelled 2'), byHand: ['status'] },
    on('new 1 file', 'shipped 3 file'),
    { status: 'cancelled', byHand: ['status'], used: UNFINISHED, asked: [] },
  ],
  [
    'canceled by hand and then by a file, with a merge between them that had it as shipped',
    on('new 1 file', 'shipped 2', 'cancelled 4 file'),
    { ...on('new 1 file', 'shipped 2 also', 'cancelled 3'), status: 'shipped' },
    { status: 'cancelled', byHand: ['status'], asked: [] },
  ],
  [
    'canceled again by a seller who knew that it was made, while the other computer still asks',
    { ...on('new 1 file', 'printing 2 also', 'cancelled 3'), note: 'Gift' },
    on('new 1 file', 'printing 2', 'cancelled 3', 'cancelled 4'),
    { status: 'cancelled', note: 'Gift', asked: [] },
  ],
  [
    'taken back and finished',
    on('new 1 file', 'packed 2', 'printing 3'),
    on('new 1 file', 'packed 2', 'new 4', 'done 5'),
    { status: 'done' },
  ],
  [
    'finished, and shipped by a file that takes no stock',
    { ...on('new 1 file', 'done 2'), used: DONE },
    on('new 1 file', 'shipped 3 file'),
    { status: 'shipped', used: DONE },
  ],
  [
    'finished, and its items changed',
    { ...on('new 1 file', 'done 2'), used: DONE },
    { ...items('Lamp'), byHand: ['items'] },
    // My shop works out later what the lamp takes.
    { status: 'done', ...items('Lamp'), used: UNFINISHED },
  ],
  [
    'an item added, and the product of the other one chosen',
    { ...items('Vase', 'Lamp'), written: { items: [3], products: [1] } },
    { items: [{ name: 'Vase', qty: 1, productId: 'Tidy' }], written: { products: [2] } },
    { items: [{ productId: 'Tidy' }, { productId: 'Lamp' }] },
  ],
  [
    'a product picked for another item on each',
    {
      ...linked('Tidy', 'Lamp'),
      written: { products: [2], [pickKey({ name: 'Vase', variations: '' })]: [2] },
    },
    {
      ...linked('Vase', 'Cup'),
      written: { products: [3], [pickKey({ name: 'Lamp', variations: '' })]: [3] },
    },
    linked('Tidy', 'Cup'),
  ],
  [
    'named by one file, counted by the other',
    items('Etsy order (1 item)'),
    { ...on('new 1 file', 'done 2'), used: DONE },
    { status: 'done', ...items('Vase'), used: DONE },
  ],
  [
    'a plate printed on each',
    { file: { plates: plates('printed', 'todo', 'todo') }, used: { 0: VASE } },
    { file: { plates: plates('todo', 'printed', 'printing') }, used: { 1: VASE } },
    { file: { plates: plates('printed', 'printed', 'printing') }, used: { 0: VASE, 1: VASE } },
  ],
  [
    'the same plate being printed on each',
    { file: { plates: [{ ...plates('printing')[0], print: 'a' }] } },
    { file: { plates: [{ ...plates('printing')[0], print: 'b' }] } },
    { file: { plates: [{ state: 'printing', print: 'b', alsoPrints: ['a'] }] } },
  ],
  [
    'plates that one has printed without seeing the end, and the other prints or has seen fail',
    { file: { plates: plates('unknown', 'unknown') } },
    { file: { plates: plates('printing', 'failed').map((plate) => ({ ...plate, print: 'b' })) } },
    { file: { plates: [{ state: 'printing', print: 'b', unseen: '0' }, { state: 'unknown' }] } },
  ],
  [
    'a plate that was sliced on one',
    { file: { plates: [{ ...plates('todo')[0], sliced: null, grams: null }] } },
    { file: { plates: [{ ...plates('todo')[0], sliced: 'job', grams: 45 }] } },
    { file: { plates: [{ sliced: 'job', grams: 45 }] } },
  ],
  [
    'plates that the seller says are printed: one took it back, and one has found what they take',
    { file: { plates: [{ id: 'pl0000000000000001', state: 'todo' }] }, used: { pl2: [] } },
    {
      file: { plates: [{ id: 'pl000000000000', state: 'printed' }] },
      used: { pl000000000000: VASE, pl2: VASE },
    },
    { used: expect.not.objectContaining({ pl000000000000: VASE }) },
  ],
  [
    'a note typed on each',
    { note: 'Ava', written: { note: [5] } },
    { note: 'Eva', written: { note: [7] } },
    { note: 'Eva', asked: ['Another computer had the note "Ava".'] },
  ],
  [
    'a note that was corrected on a computer that knew it',
    { note: 'Ava', written: { note: [5] }, tracking: '94' },
    { note: 'Eva', written: { note: [5, 7] } },
    { note: 'Eva', tracking: '94', asked: [] },
  ],
  [
    'other fields corrected on each',
    { byHand: ['items'], ...items('Lamp') },
    { byHand: ['shipping'], shipping: 3 },
    { byHand: ['items', 'shipping'], ...items('Lamp'), shipping: 3 },
  ],
  [
    'a doubt that was settled on one',
    { doubts: { made: '' } },
    { doubts: { made: 'Why?' }, note: 'Gift' },
    { note: 'Gift', asked: [] },
  ],
  [
    'a name changed, and shipped',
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
  ).map(([how, here, discount]): [string, Side, Side, Side] => [
    `a refund that only one knows ${how}`,
    here,
    { discount: 10, refunded: 10, processingActual: 1 },
    { discount, processingActual: 1 },
  ]),
])('%s: both computers end up with the same order', (_how, here, there, { asked, ...expected }) => {
  // `id` comes last, so both sides are the same order whatever the row holds. The cast to `never`
  // lets these partial objects pass as parameters of `mergeOrders`.
  const [a, b] = [here, there].map((side) => ({ ...START, ...side, id: 'or1' })) as [never, never];
  // On a tie the merge keeps the value of its first argument. A ranking that can't tell two
  // different values apart can therefore fail in one of these directions.
  for (const [one, other] of [
    [a, b],
    [b, a],
  ] as const) {
    const order = mergeOrders(one, other);
    // Objects are compared by the listed keys, but lists must also have the same length.
    expect(order).toMatchObject(expected);
    // An empty `asked` demands that there are no questions, while a row without it checks none.
    // With notes typed at 5 and 7 on different computers, the one from 5 becomes a question. If
    // the second side has [5, 7], its seller knew the replaced note, and nothing is asked.
    if (asked) expect(doubtsOf(order)).toEqual(asked);
    // Merging again changes nothing.
    expect(mergeOrders(order, one)).toEqual(order);
  }
});
