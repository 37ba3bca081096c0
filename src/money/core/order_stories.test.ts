import { expect, test } from 'vitest';
import type { StandingCode } from '../../personalize/core/order_row.js';
import type { PastPiecesOf } from './past_pieces.js';
import { piecesOf } from './order_pieces.js';

const DESIGNS = ['Name keychain', 'Pet tag', 'Door sign'];
const EVENTS = [
  'nothing',
  'one changed',
  'all changed',
  'pasted twice',
  'forgotten',
  'one forgotten',
] as const;

/** One product in an order, and what happens to its codes. */
interface Bought {
  kind: 'named' | 'unnamed' | 'plain';
  hasFile: boolean;
  qty: number;
  event: (typeof EVENTS)[number];
}
const WAYS = [1, 2].flatMap((qty): Bought[] => [
  { kind: 'plain', hasFile: true, qty, event: 'nothing' },
  ...(['named', 'unnamed'] as const).flatMap((kind) =>
    [true, false].flatMap((hasFile) =>
      EVENTS.filter((event) => qty > 1 || !event.startsWith('one')).map((event) => ({
        kind,
        hasFile,
        qty,
        event,
      })),
    ),
  ),
]);
const BASKETS = WAYS.flatMap((a) => [[a], ...WAYS.flatMap((b) => [[a, b], ...WAYS.map((c) => [a, b, c])])]);

/** Reads codes such as "1:Ava": the number of a design, and a name. */
function read(text: string): StandingCode[] {
  const found = text.split(' ').filter(Boolean);
  return [...new Set(found)].map((code) => {
    const design = DESIGNS[Number(code[0])]!;
    const times = found.filter((one) => one === code).length;
    return { code, times, asks: code, design, instead: false };
  });
}

/**
 * Returns the codes that come with the order, those that the seller pastes later, and the pieces that the buyer wants
 * in the end.
 */
function told({ kind, qty, event }: Bought, place: number) {
  if (kind === 'plain') return { sent: [], later: [], wanted: Array<string>(qty).fill(`file ${place}`) };
  const codes = (...names: string[]) => names.slice(0, qty).map((name) => `${place}:${name}`);
  const first = codes('Ava', 'Ben');
  const later = { 'one changed': codes('Cleo'), 'all changed': codes('Cleo', 'Dan') }[event as string] ?? [];
  const sent =
    { 'pasted twice': [first[0]!, ...first], forgotten: [], 'one forgotten': first.slice(1) }[
      event as string
    ] ?? first;
  return { sent, later, wanted: [...later, ...first.slice(later.length)] };
}

function play(basket: readonly Bought[], market: string) {
  const stories = basket.map(told);
  const products = basket.map(({ kind, hasFile }, place) => ({
    id: `${place}`,
    name: { named: `${DESIGNS[place]}, oak`, unnamed: `Gift ${place}`, plain: `Coaster ${place}` }[kind],
    model: hasFile ? 'model.stl' : null,
  }));
  const items = basket.map(({ qty }, place) => ({
    name: products[place]!.name,
    sku: '',
    listingId: '',
    // TikTok has no field for codes, so they are in the buyer's message.
    variations: market === 'Etsy' ? stories[place]!.sent.join(' ') : '',
    qty,
    unit: 5,
    total: 5 * qty,
    productId: `${place}`,
    codes: [],
  }));
  const note = [
    ...stories.flatMap(({ sent }) => (market === 'Etsy' ? [] : sent)),
    ...stories.flatMap(({ later }) => later),
  ].join(' ');
  const past: PastPiecesOf = ({ productId }) => ({
    each: 1,
    isSure: true,
    designs: new Set([basket[Number(productId)]!.kind === 'plain' ? null : DESIGNS[Number(productId)]!]),
  });
  const { pieces, doubt } = piecesOf({ items, note }, products, read, past);
  const made = pieces.flatMap(({ code, productId, count }) =>
    Array<string>(count).fill(code ?? `file ${productId}`),
  );
  const wanted = stories.flatMap((story) => story.wanted);
  return {
    // A piece with neither a code nor a 3D file can't be made, and the seller is told why. That counts as a question.
    isAsked:
      Boolean(doubt) || pieces.some((one) => one.code === null && !basket[Number(one.productId)]!.hasFile),
    isTrue: made.toSorted().join() === wanted.toSorted().join(),
    isWhole: items.every(({ name }) => pieces.some((piece) => piece.name === name)),
  };
}

test.each(['Etsy', 'TikTok'])(
  'whatever happens to an order at %s, nothing is printed on a guess',
  (market) => {
    const faults = new Map<string, (readonly Bought[])[]>();
    for (const basket of BASKETS) {
      const { isAsked, isTrue, isWhole } = play(basket, market);
      const only = (...events: string[]) => basket.every(({ event }) => events.includes(event));
      const isTold = market === 'Etsy' || basket.every(({ kind }) => kind !== 'unnamed');
      const found = {
        'wrong without a question': !isTrue && !isAsked,
        'an item is not in the list': !isWhole,
        'asked for nothing': isAsked && only('nothing') && (market === 'Etsy' || basket.length === 1),
        'the likely pieces are not the true ones':
          !isTrue && isTold && only('nothing', 'all changed', 'pasted twice'),
      };
      for (const [fault, is] of Object.entries(found))
        if (is) (faults.get(fault) ?? faults.set(fault, []).get(fault)!).push(basket);
    }
    const shown = [...faults].map(([fault, all]) => `${fault}: ${all.length}, as ${JSON.stringify(all[0])}`);
    expect(shown).toEqual([]);
  },
);
