/*
 * Checks the arithmetic behind prices, fees, costs and profit, from reading a typed number to
 * showing an amount with its currency symbol. Most expected values are written out as numbers, so
 * a changed rate, rounding rule or order of sums makes a test fail. The tests of an order's money
 * share one small stock and product list, and the fee tests share one sale. The currency symbol is
 * kept between calls, so it is set back after each test.
 */
import { afterEach, describe, expect, test } from 'vitest';
import {
  feesFor,
  lacksCosts,
  lacksFilament,
  money,
  num,
  orderMoney,
  partsInCents,
  pieceCost,
  printCost,
  pyFloat,
  r2,
  setSymbol,
  suggestPrice,
} from './moneycalc.js';

// `money` without a currency uses the symbol that was set last, so the pounds of the last test
// would otherwise remain set. `void` drops the symbol that `setSymbol` returns.
afterEach(() => void setSymbol('USD'));

// These are the forms that Python's `float()` takes, and JavaScript's own functions differ:
// `Number('')` is 0, `Number('0x1A')` is 26 and `parseFloat('12abc')` is 12, where null is needed
// here.
test.each([
  [' +1_000.5 ', 1000.5],
  ['5.', 5],
  ['.25', 0.25],
  ['-Infinity', -Infinity],
  [true, 1],
  ['1__0', null],
  ['_1', null],
  ['0x1A', null],
  ['1,5', null],
  ['12abc', null],
  ['', null],
])('%j reads as %j', (text, value) => {
  expect(pyFloat(text)).toBe(value);
});

test('a field that isn’t a number gets its default, and an infinite one its bound', () => {
  // The arguments after the name are the default, the lower bound and the upper bound. Reading
  // "12abc" as 12 would give the bound 10 instead of 7.
  expect(num({ a: '12abc' }, 'a', 7, 0, 10)).toBe(7);
  expect(num({ a: '-inf' }, 'a', 7, 0, 10)).toBe(0);
  // Every plain object inherits `toString`, and that must not count as a field of the order.
  expect(num({}, 'toString', 7)).toBe(7);
});

test('the price calculator gives the same numbers as the 3D engine, to the last digit', () => {
  const sums = printCost({ grams: 50, hours: 2 });
  // These are compared exactly, so adding or multiplying in another order can fail in the last
  // digit. The price less its fee of 10% leaves about 5.7008, twice the cost of 2.8504, so profit
  // and cost are equal.
  expect(sums).toMatchObject({
    c_mat: 1,
    c_power: 0.048,
    c_labour: 1.25,
    price: 6.334222222222222,
    fee_amt: 0.6334222222222223,
  });
  // These three are compared to ten decimals only. The 0.0524 is 5% of material and power
  // together, 1.048.
  expect([sums.c_fail, sums.cost, sums.profit].map((n) => +n.toFixed(10))).toEqual([0.0524, 2.8504, 2.8504]);
  expect(printCost({ material: 'Resin', grams: 1000, hours: 1 })).toMatchObject({
    c_mat: 35,
    c_power: 0.012,
  });
});

// Halves go away from zero, on both sides of it. 1.005 is stored slightly too low, and
// `Math.round(1.005 * 100) / 100` gives 1, so plain rounding isn't enough. 0.0049999 must still
// become 0.
test.each([
  [1.005, 1.01],
  [-1.005, -1.01],
  [2.675, 2.68],
  [-0.005, -0.01],
  [0.0049999, 0],
  [Infinity, 0],
])('%d rounds to %d', (value, cents) => {
  expect(r2(value)).toBe(cents);
});

describe('fees', () => {
  const sale = { source: 'etsy', items: 20, shipping: 5, tax: 2, qty: 1 };

  test('an Etsy order pays three lines', () => {
    // The transaction fee is 6.5% of items and shipping, 25, so 1.625 becomes 1.63. Processing
    // also counts the tax: 3% of 27 plus 0.25 is 1.06. The total is the sum of the rounded lines.
    expect(feesFor(sale)).toEqual({
      total: 2.89,
      lines: [
        { label: 'Listing renewal (1 × $0.20)', amount: 0.2, actual: false },
        { label: 'Transaction fee 6.5%', amount: 1.63, actual: false },
        { label: 'Payment processing 3% + $0.25', amount: 1.06, actual: false },
      ],
    });
  });

  test('Etsy’s real processing fee replaces the estimate, and a fee of 0 has no line', () => {
    const processing = (processingActual: number) =>
      feesFor({ ...sale, processingActual }).lines.filter((l) => l.actual);
    expect(processing(0.95)).toEqual([
      { label: 'Payment processing (from Etsy)', amount: 0.95, actual: true },
    ]);
    // A real fee of 0 is a known value, so it also removes the estimate and leaves two of the
    // three lines.
    expect(feesFor({ ...sale, processingActual: 0 }).lines).toHaveLength(2);
  });

  test('the fee for Offsite Ads has a maximum, and TikTok only charges its referral fee', () => {
    // 15% of the items alone would be 300, so the maximum of 100 applies.
    expect(feesFor({ ...sale, items: 2000, offsite: true }).lines.at(-1)).toMatchObject({
      label: 'Offsite Ads 15%',
      amount: 100,
    });
    expect(feesFor({ source: 'tiktok', items: 30, shipping: 4 })).toMatchObject({
      total: 2.72,
      lines: { length: 1 },
    });
  });
});

describe('an order’s money', () => {
  const context = {
    products: [
      { id: 'pd1', recipe: { colors: [{ spool: 'sp1', grams: 100 }], parts: [{ id: 'pa1', qty: 2 }] } },
    ],
    stock: { spools: [{ id: 'sp1', costPerKg: 25 }], parts: [{ id: 'pa1', unitCost: 0.5 }] },
    settings: { failure: 10 },
  };

  test('costs are counted per piece, and typed fees replace the tables', () => {
    const order = {
      source: 'manual',
      items: [{ qty: 2, total: 40, productId: 'pd1' }],
      shipping: 5,
      discount: 3,
      tax: 4,
      feesOverride: 0,
    };
    // One piece takes 2.50 of filament and 1.00 of parts. Failure adds 10% of the filament but not
    // of the parts, 0.25, so two pieces cost 7.50. Revenue is 40 + 5 - 3, and the tax is reported
    // without being part of it.
    expect(orderMoney(order, context)).toEqual({
      discount: 3,
      revenue: 42,
      fees: 0,
      feeLines: [{ label: 'Fees (typed in)', amount: 0, actual: true }],
      costs: 7.5,
      costParts: { material: 5, power: 0, parts: 2, packaging: 0, labour: 0, failure: 0.5 },
      profit: 34.5,
      qty: 2,
      unknown: 0,
      tax: 4,
    });
  });

  test('pieces without a product cost nothing but are counted, and a discount never lowers the shipping', () => {
    const order = { source: 'manual', items: [{ qty: 3, total: 10 }], shipping: 4, discount: 99 };
    // The discount of 99 can take away only the 10 for the items, so the shipping of 4 remains.
    // `unknown` counts pieces, not lines.
    expect(orderMoney(order, context)).toMatchObject({ revenue: 4, costs: 0, unknown: 3, profit: 4 });
    // Without items the fixed fees of 0.20 and 0.25 remain, and the transaction fee of 0 has no
    // line.
    expect(orderMoney({ source: 'etsy' }, {})).toMatchObject({
      qty: 0,
      feeLines: [{ amount: 0.2 }, { amount: 0.25 }],
    });
  });

  test('all shown amounts add up to the cent', () => {
    const recipe = { colors: [{ spool: 'sp1', grams: 117.4 }], hours: 1.3, labourMin: 1 };
    // Each quantity rounds differently, so a cent that gets lost between the parts and their total
    // shows at some of them.
    for (let qty = 1; qty < 40; qty++) {
      const order = { source: 'etsy', items: [{ qty, total: 100, productId: 'pd1' }] };
      const settings = { labourRate: 0.7 };
      const { revenue, fees, costs, costParts, profit } = orderMoney(order, {
        ...context,
        settings,
        products: [{ id: 'pd1', recipe }],
      });
      expect(profit).toBe(r2(revenue - fees - costs));
      expect(r2(Object.values(costParts).reduce((sum, part) => sum + part))).toBe(costs);
    }
    const piece = { material: 0.2, power: 0.024, parts: 0, packaging: 0.5, labour: 0, failure: 0.0112 };
    // Rounded one by one, the parts add up to 0.73. The missing cent goes to power, which lost
    // 0.004 in rounding, against 0.0012 for failure.
    expect(partsInCents(piece, 0.74)).toEqual({ ...piece, power: 0.03, failure: 0.01 });
  });

  test('a suggested price leaves twice the cost, even for a small piece', () => {
    // 9.5 is the 6.5% and 3% together, and 0.45 the fixed 0.20 and 0.25. The price is about (0.2 +
    // 0.45) / 0.905 = 0.72. Without the fixed part it would be 0.22, less than the fees.
    const price = suggestPrice(0.1, 9.5, 100, 0.45);
    expect(price - feesFor({ source: 'etsy', items: price, qty: 1 }).total).toBeCloseTo(0.2, 1);
  });

  test('filament without a spool has the price from the settings, and is reported once', () => {
    const colors = [
      { spool: 'x', grams: 500 },
      { spool: 'y', grams: 500 },
      { spool: 'z', grams: 0 },
    ];
    // The two unknown spools make 1,000 g at 30 per kg, and the one with 0 g adds nothing.
    expect(pieceCost({ colors }, {}, { priceKg: 30, failure: 0 })).toMatchObject({
      material: 30,
      total: 30,
      missing: ['spool'],
    });
  });

  test.each([
    ['a mug that is thrown, not printed', { parts: [{ id: 'clay', qty: 1 }] }, 0, false],
    ['a key ring in a shop that prints', { parts: [{ id: 'clay', qty: 1 }] }, 1, true],
    ['a tile cut by hand there', { parts: [{ id: 'clay', qty: 1 }], labourMin: 9 }, 1, false],
    ['what takes print time', { parts: [{ id: 'clay', qty: 1 }], hours: 1 }, 0, true],
    ['what has a box only', { packaging: [{ id: 'box', qty: 1 }] }, 0, true],
  ])('%s: lacks filament?', (_what, recipe, spools, lacks) => {
    const stock = { parts: [{ id: 'clay', unitCost: 1.2 }], packaging: [{ id: 'box', unitCost: 0.8 }] };
    // `Array(spools)` has empty slots, so only the number of spools carries meaning.
    expect(lacksFilament(pieceCost(recipe, stock), Array(spools))).toBe(lacks);
  });

  test('costs are missing after a part was removed from stock, but not after a spool was', () => {
    const recipe = { colors: [{ spool: 'red', grams: 5 }], parts: [{ id: 'ring', qty: 1 }] };
    const parts = [{ id: 'ring', unitCost: 0.4 }];
    // The first stock has the ring but not the red spool, and the second has neither.
    expect([{ parts }, {}].map((stock) => lacksCosts(pieceCost(recipe, stock), []))).toEqual([false, true]);
  });
});

test('amounts have the symbol of the shop’s currency', () => {
  // The currency passed for one call doesn't stay: the next amount is in dollars again. A negative
  // amount that rounds to zero loses its sign.
  expect([money(1234.5, 'EUR'), money(-1234.5), money(-0.004)]).toEqual(['€1,234.50', '-$1,234.50', '$0.00']);
  // The list is evaluated from left to right, so `money(1)` already has the pound sign. JPY gives
  // the dollar sign.
  expect([setSymbol('GBP'), money(1), setSymbol('JPY')]).toEqual(['£', '£1.00', '$']);
  expect(suggestPrice(9, 10, 100)).toBeCloseTo(20);
});
