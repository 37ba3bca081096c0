import { expect, test } from 'vitest';
import { MATERIALS, named } from '../../printer/core/tables.js';
import type { OrderItem } from './orders.js';
import { askedFor, filamentFor, isOutdated } from './plates.js';

test.each([
  ['PLA', 'pla'],
  ['ASA', 'abs'],
  // As a plate has it once it was sliced.
  ['ABS / ASA', 'abs'],
  ['TPU', undefined],
])('a plate of %s is sliced for %s', (material, filament) => {
  expect(filamentFor(material, named(MATERIALS))).toBe(filament);
});

test('a refund that may stand for a piece outdates the file, and nothing else does', () => {
  const order = (qty: number, refunded?: number) => ({
    items: [{ qty, productId: 'vase', variations: '' } as OrderItem],
    codes: [],
    note: '',
    refunded,
  });
  const outdated = (madeFor: string, now: ReturnType<typeof order>) =>
    isOutdated({ ...now, status: 'file', file: { madeFor, plates: [] } });
  // As shop books have it from before refunds counted, and from before it was kept at all.
  for (const saved of ['vtgkn8 vtgkn8', ''])
    expect([undefined, 0, 5].map((back) => outdated(saved, order(2, back)))).toEqual([false, false, true]);
  expect([5, 10].map((back) => outdated(askedFor(order(2, 5)), order(2, back)))).toEqual([false, true]);
  expect(outdated(askedFor(order(1)), order(1, 5))).toBe(false);
});
