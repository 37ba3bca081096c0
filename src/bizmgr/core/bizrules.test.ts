import { describe, expect, test } from 'vitest';
import { findCodes } from '../../personalize/core/pcodec.js';
import * as rules from './bizrules.js';
import { shopFacts } from './shop_facts.js';
import { cpuTime } from '../../base/fixtures/cpu_time.js';

test.each([
  ['Our planters make money while you sleep!!', 'Our planters!', 1],
  ['This is guaranteed to sell out fast. Buy now.', 'This is. Buy now.', 1],
  ['Guaranteed to sell out!', '', 1],
  ['Guaranteed to make your living room cozier this winter!', '', 1],
  ['risk free, riskfree, risk-free; norisk', 'norisk', 3],
  ['#1 seller. #1 sellers', '#1 sellers', 1],
  ['- Quit your day job\n- Dragon', 'Dragon', 1],
  ['Two  spaces -- stay', 'Two  spaces -- stay', 0],
])('promises are removed from %j', (text, left, removed) => {
  expect(rules.adSafe(text)).toEqual({ text: left, removed });
});

describe('jobs', () => {
  test('fit the business', () => {
    expect(rules.typesFor('ecommerce')).toEqual(['listing', 'marketing', 'ask_agent', 'research']);
    expect(rules.typesFor('printing3d')).toHaveLength(7);
  });

  test('go to the first teammate whose role fits', () => {
    const team = {
      '02': { role: 'Support', t3d: true },
      '03': { role: 'Order & Shipping' },
      '07': { role: 'Customer Support' },
    };
    expect(rules.helperAgent(team, ['01', '02', '03', '07'], 'support')).toBe('03');
    expect(rules.helperAgent(team, ['03'], 'toString')).toBeUndefined();
  });

  const cost = (inTok: number, outTok: number, searches: number) =>
    (inTok * 2 + outTok * 10) / 1e6 + searches * 0.01;
  test.each([
    [{ cost }, ['design', 'listing'], 'about 1–2¢'],
    [{ cost, rsOn: true, rsCost: 0 }, ['design', 'market', 'listing'], 'about 2–4¢'],
    [{ cost: () => 0.6 }, ['task'], 'about 60¢'],
    [{}, ['listing'], 'under 1¢'],
  ])('cost with %j', (options, steps, text) => {
    expect(
      rules.estimate(
        ['design', 'market', 'listing', 'task'].filter((s) => steps.includes(s) || s === 'market'),
        options,
      ),
    ).toMatchObject({ steps, text });
  });

  test.each([
    [0, 5, false, 'free (it runs on this PC)'],
    [0.996, 0.996, true, 'about 100¢'],
    [0.8, 1.2, true, 'about 80¢–$1.20'],
    [1.1, 2.4, true, 'about $1.10–$2.40'],
  ])('have a price from %d to %d', (lo, hi, paid, text) => {
    expect(rules.money(lo, hi, paid)).toBe(text);
  });

  test('have a daily limit', () => {
    const st = { cap: 3, day: '2026-10-01', used: 3 };
    expect(rules.capLeft(st, '2026-10-02').left).toBe(3);
    expect([1, 2, 3, 4].map(() => rules.useJob(st, '2026-10-02'))).toEqual([true, true, true, false]);
    expect(st).toEqual({ cap: 3, day: '2026-10-02', used: 3 });
    expect(['abc', 0, 99, 4.6].map(rules.cleanCap)).toEqual([10, 1, 30, 5]);
    expect(rules.capLeft({ day: 'd', used: '-4' }, 'd').used).toBe(0);
  });
});

describe('data from My shop', () => {
  test('contains no details of buyers', () => {
    const order = (title: unknown, more: object = {}) =>
      rules.normOrders([{ id: 1, title, ...more }])[0].title;
    expect(order('Custom mug for Ada Lovelace, ada@mail.example.org', { buyer: 'Ada Lovelace' })).toBe(
      'Custom mug for',
    );
    expect(order('Sign for 42 Oak Tree Lane, Apt 3B')).toBe('Sign for');
    expect(order('Lamp +1 (555) 123-4567')).toBe('Lamp');
    expect(order('Keychain 12345 for Al', { buyer: 'Al' })).toBe('Keychain 12345 for Al');
    for (const [title, buyer] of [
      ['Lamp for Zoe Muller', 'Zoë Müller'],
      ['Lamp for Zoe Mueller', 'Zoë Müller'],
      ['Lamp for Wu, Li', 'Li Wu'],
      ['Lamp for Li Wu', 'Li Wu'],
      ['Lamp for LI-WU', 'Li Wu'],
      ['Lamp for the OBriens', "Pat O'Brien"],
      ["Lamp for Soren's", 'Søren Kjær'],
      ['Lamp for Jose\u0301', 'José'],
      ['Lamp for Mara Quill', 'Mara Quill (lamp_fan)'],
    ])
      expect(order(title, { buyer })).toMatch(/^Lamp for( the| 's)?$/);
    expect(order('Lily lamp with wuthering heights', { buyer: 'Li Wu' })).toBe(
      'Lily lamp with wuthering heights',
    );
    expect(order(5, { items: [{ name: 'Mug' }] })).toBe('');
  });

  test('is read quickly even if it is very long', () => {
    const long = 'a'.repeat(200_000);
    const time = cpuTime(() => {
      expect(rules.normOrders([{ id: 'a', title: long, buyer: long }])).toHaveLength(1);
      expect(rules.trendShort(`Up.${' '.repeat(100_000)}x`)).toBe('Up.');
    });
    expect(time).toBeLessThan(200);
  });

  test('contains orders with their quantities and codes', () => {
    const code = 'QX1-TYE5-VR-Ava_Rose-V5';
    const list = [
      { id: 'a b' },
      {
        id: 1234,
        quantity: '3',
        items: [{ name: 'Mug', variations: `Name: ${code}`, codes: [code] }],
        created: 5,
      },
      { id: 'x', quantity: 2000, date: '2026-10-01', created: 5 },
      { id: 'y', qty: '-2' },
    ];
    expect(rules.normOrders(list, findCodes)).toEqual([
      { id: '1234', title: 'Mug', qty: 3, codes: [code], at: 5 },
      { id: 'x', title: '', qty: 999, codes: [] },
      { id: 'y', title: '', qty: 1, codes: [] },
    ]);
  });

  test('contains the sums of a week, which can be read again', () => {
    const week = rules.normSummary({
      sales: 4,
      revenue: '1,100',
      costs: 30,
      fees: 10,
      perProduct: [{ name: 'Mug', qty: 2, revenue: 40, cost: 10 }, { name: 'Old', qty: 0, profit: 0 }, 7],
    });
    expect(week).toEqual({
      totals: { orders: 4, revenue: 1100, fees: 10, costs: 30, profit: 1060 },
      items: [
        { name: 'Mug', sold: 2, revenue: 40, profit: 30, each: 15 },
        { name: 'Old', sold: 0, revenue: null, profit: 0, each: null },
      ],
    });
    expect(rules.normSummary(week)).toEqual(week);
    expect([[], 'x', null].map(rules.normSummary)).toEqual([null, null, null]);
  });

  test('says how many products and filaments are left out', () => {
    const week = { totals: { orders: 9, revenue: 9, fees: 0, costs: 0, profit: 9 }, items: [] };
    const items = Array.from({ length: 90 }, (_, i) => ({
      name: `Vase ${i}`,
      sold: Math.max(0, 50 - i),
      revenue: 9,
      profit: 9,
      each: 9,
    }));
    const products = items.map(({ name }, i) => {
      const cost = { price: 9, cost: 1, isRough: false, hours: 1, grams: 1 };
      return { name, ...cost, wanted: i === 49 ? 2 : 0 };
    });
    const month = { now: { ...week, items }, before: week, week, products, days: 'Dec 1 to 27' };
    const none = { supplies: [], printers: [], underWay: [], rates: [] };
    const filament = Array.from({ length: 40 }, (_, i) => `${i === 39 ? 'Purple' : 'White'} PLA: ${i} g`);
    const facts = shopFacts({ ...month, ...none, filament }, 'Is there purple left for what I have to make?');
    expect(facts).toMatch(/- Vase 49: .*, 2 to make for orders/);
    expect(facts).toMatch(/that sold: Vase 30; .*\.\n.*none sold lately: Vase 50; .*; and 15 more\./);
    expect(facts).toMatch(/Filament left: Purple PLA: 39 g; .*; and 15 more\./);
  });
});

describe('the morning plan', () => {
  const types = rules.typesFor('printing3d');
  const parse = (jobs: unknown[], more: object = {}, summary = 'Busy day.') =>
    rules.parsePlan(JSON.stringify({ summary, jobs }), { types, ...more });
  const job = (product: string, more: object = {}) => ({
    type: 'listing',
    title: 'Write it',
    why: 'New',
    product,
    ...more,
  });

  test('keeps only what Pelmora can do, and says what it left out', () => {
    const plan = parse(
      [
        job('Dragon Keychain', { title: 'Guaranteed to sell out!' }),
        job('dragon keychain'),
        job('Mug', { type: 'order_file' }),
        { type: 'ask_agent', helper: 'marketing', task: 'Write three posts' },
        { type: 'ask_agent', helper: 'social', task: 'Write three posts' },
        job('Vase', { type: 'new_product', design: 'vase_1' }),
        job('Fox', { type: 'new_product', design: 'nope' }),
      ],
      { designs: new Set(['vase_1']) },
    );
    expect(plan).toMatchObject({
      ok: true,
      plan: {
        jobs: [
          { id: 'j1', title: 'Listing: Dragon Keychain' },
          { id: 'j2', helper: 'social' },
          { id: 'j3', design: 'vase_1' },
          { id: 'j4', product: 'Fox' },
        ],
      },
      fixes: [
        "A design the AI named isn't in your Library, so the closest match will be picked instead.",
        '3 suggestions were left out (not something Pelmora can do, or missing details).',
        'Promises about sales or income were taken out.',
      ],
    });
  });

  test('respects the daily job limit', () => {
    const four = ['Mug', 'Vase', 'Fox', 'Owl'].map((name) => job(name));
    expect(parse(four, { max: 2 })).toMatchObject({
      plan: { jobs: { length: 2 } },
      fixes: ["Only 2 jobs fit today's job limit."],
      isCut: true,
    });
    expect(parse(four, { max: 4 })).toMatchObject({ isCut: false });
    expect(parse(four, { max: 0 }, '')).toEqual({ ok: false, error: "The AI's plan was empty." });
  });

  test.each([
    [
      'Sure! {"summary": "Busy day.", "jobs": []} Hope this helps {ok}',
      "The AI didn't send a plan Pelmora could read.",
    ],
    ['{}', "The AI's plan was empty."],
    [`{"summary":"Fine."}${' '.repeat(20000)}`, "The AI's plan was too long, so it wasn't used."],
  ])('is rejected: %.30s…', (answer, error) => {
    expect(rules.parsePlan(answer, { types })).toEqual({ ok: false, error });
  });

  const rows = Array.from({ length: 7 }, (_, i) => ({
    ok: true,
    code: `QX1-${i}`,
    designName: 'Sign',
    texts: [`Ava ${i}`],
    orderId: `o${i}`,
  }));
  test('puts orders first', () => {
    const ai = [{ id: 'j1', type: 'listing' as const, title: 'T', why: '', product: 'Mug' }];
    const jobs = rules.withOrders(ai, rows, 6);
    expect(jobs.map((j) => j.type)).toEqual([...Array(5).fill('order_file'), 'listing']);
    expect(jobs[0]).toMatchObject({ id: 'j1', title: 'Make the file: Sign "Ava 0"', orderId: 'o0' });
    const batch = { ...ai[0]!, type: 'make_more' as const, product: 'signs' };
    expect(rules.withOrders([batch], rows).map((j) => j.type)).toEqual(Array(5).fill('order_file'));
    const white = { ...rows[0], doubts: ['These letters hardly show on this color.'] };
    expect(rules.withOrders(ai, [white])[0].why).toBe('These letters hardly show on this color.');
  });

  test('can be made without the AI', () => {
    expect(rules.localPlan({})).toEqual({ summary: 'Today: no new orders.', jobs: [] });
    const low = [
      { name: 'PLA black', left: 250, unit: 'g' },
      { name: 'ab', left: null, unit: '' },
    ];
    expect(rules.localPlan({ orders: 2, lowStock: low })).toMatchObject({
      summary: 'Today: 2 new orders, 2 items low on stock.',
      jobs: [{ type: 'ask_agent', title: 'Restock: PLA black', why: 'Only 250 g left.' }],
    });
  });

  test('is requested without any texts by buyers', () => {
    const { system, task } = rules.planPrompt({
      date: 'Mon Oct 26 2026',
      types: rules.typesFor('ecommerce'),
      left: 0,
      recent: ['Make the file: Sign "Ava Rose"'],
      orders: [{ title: 'Mug for me@mail.example.org', ready: true }],
    });
    expect(system).toContain('at most 0 jobs');
    expect(system).toContain('"design" is "".');
    expect(task).toContain('\n- Mug for x1 (personalization code ready to make)');
    expect(task).toContain('\n- Make the Sign\n\n(No web trend notes today.)');
  });
});

describe('the weekly report', () => {
  test('asks for orders when there are none', () => {
    expect(rules.weekReport(null, { fromText: 'Oct 19', toText: 'Oct 25', jobsDone: 1 })).toMatchObject({
      money: false,
      text: expect.stringMatching(
        /^Weekly report \(Oct 19 to Oct 25\)\n\nAdd your orders[^]*ran 1 job for you this week\.$/,
      ),
    });
    expect(rules.weekReport({ orders: 0 }).text).toContain('No sales this week yet.');
    expect(rules.weekReport([]).text).toBe("Weekly report\n\nMy shop's numbers couldn't be read this week.");
  });

  test('says what to make more of and what to drop', () => {
    const { text } = rules.weekReport({
      orders: 3,
      currency: 'EUR',
      foreign: { GBP: 2 },
      items: [
        { name: 'A', sold: 2, revenue: 40, profit: 10 },
        { name: 'B', sold: 1, profit: -2 },
        { name: 'C', sold: 0 },
        { name: 'D', sold: 4, revenue: 100, profit: 5 },
        { name: 'E', sold: 1, revenue: 100, profit: 10 },
      ],
    });
    expect(text).toContain('- B: 1 sold, profit -€2.00 (-€2.00 each)');
    expect(text).toContain('these sums mix GBP and EUR');
    expect(text).toContain('Make more of:\n- A (€10.00 profit from 2 sold)\n- D');
    expect(text).toContain(
      'repricing:\n- B: no profit this week\n- D: under 10% profit this week\n\nNo sales this week:\n- C\n',
    );
  });
});

describe('a video script', () => {
  const parse = (more: object) => rules.parseScript(JSON.stringify({ hook: 'Look!', ...more }));
  test('is at most a minute long', () => {
    const scenes = (seconds: unknown[]) => seconds.map((s) => ({ seconds: s, show: 'The printer' }));
    expect(parse({ scenes: scenes(Array(8).fill(10)) })).toMatchObject({
      script: { seconds: 60, scenes: { length: 6 } },
    });
    expect(parse({ scenes: scenes(['5', 0.2, 45, null]) })).toMatchObject({
      script: { seconds: 5 + 1 + 20 + 3 },
    });
  });

  test('may also be plain text', () => {
    const text = '**Hook:** "Look!"\n\n**Scene 1 (3 s):** Icing. Guaranteed sales.\n\n**Caption:** By hand.';
    expect(rules.scriptInWords(text)).toMatchObject({
      text: expect.stringMatching(/^\*\*Hook:\*\* "Look!"[^]*Icing\.[^]*By hand\.$/),
      fixes: [expect.any(String)],
    });
    expect(rules.scriptInWords("I can't help with that.")).toBeNull();
  });

  test('loses hashtags with promises, and can be shown as text', () => {
    const parsed = parse({
      scenes: [{ show: 'Dragon', say: 'Hi' }],
      hashtags: ['#Dragon', 'dragon', '#3D_print', '#a', '#get rich', 'passiveincome'],
    });
    if (!parsed.ok) throw new Error(parsed.error);
    expect(parsed.script.hashtags).toEqual(['dragon', '3d_print']);
    expect(rules.scriptText(parsed.script, 'Toy')).toBe(
      'Video script: Toy (about 3 seconds)\n\nHook: Look!\n\n1. (3s) Show: Dragon\n   Say: Hi\n\nCaption:\n-\n\n#dragon #3d_print',
    );
    expect(rules.parseScript('{"caption":"Nice"}')).toEqual({
      ok: false,
      error: "The AI's script was empty.",
    });
  });
});

test('trend notes are shortened to whole sentences if possible', () => {
  expect(rules.trendShort('Mugs sell well. Mugs sell well! Planters are up [2].')).toBe(
    'Mugs sell well. Planters are up.',
  );
  expect(rules.trendShort('Top: 1. Owls for $12.50 on Etsy. 2. Foxes! 3. Bees? 4. Ants.')).toBe(
    'Top: 1. Owls for $12.50 on Etsy. 2. Foxes! 3. Bees?',
  );
  expect(rules.trendShort(`${'word '.repeat(80)}end.`)).toMatch(/^(?:word ){55}word…$/);
  expect(rules.trendShort('花瓶がよく売れています。'.repeat(30))).toHaveLength(281);
  expect(rules.trendShort(`${'a'.repeat(200)}. ${'b'.repeat(200)}.`)).toBe(`${'a'.repeat(200)}.`);
  expect(rules.trendQuestions({})[0]).not.toContain('for a shop');
});
