import { describe, expect, test } from 'vitest';
import * as rules from './kwrules.js';
import { cpuTime } from '../../base/fixtures/cpu_time.js';

const letters = (n: number) => 'word '.repeat(n).slice(0, n).replace(/ $/, 'x');

describe('plain text', () => {
  test.each([
    ['<b>Hi</b> there', 'Hi there'],
    ['a < b', 'a b'],
    ['key\u00adchain\u200b', 'keychain'],
    [null, ''],
  ])('%j becomes %j', (text, plain) => {
    expect(rules.clean(text, 100)).toBe(plain);
  });

  test('line breaks can stay, with one empty line at most', () => {
    expect(rules.clean('one \r\n\r\n\r\n\r\n two  three', 100, true)).toBe('one\n\ntwo three');
  });

  test.each([
    ['See www.shop.example/x. for more', 'See for more', 1],
    ['Write to me.too+1@mail.example.org.', 'Write to.', 1],
    ['Digital file: instant download', 'Digital instant download', 1],
    ['At toy.shop/dragons now, e.g. 3.5 mm', 'At now, e.g. 3.5 mm', 1],
    ['javascript:alert(1) hi', ' hi', 1],
  ])('links are removed from %j', (text, left, removed) => {
    expect(rules.noLinks(text)).toEqual({ text: left, removed });
  });

  test('a hostile text is cleaned quickly', () => {
    const time = cpuTime(() => {
      for (const bait of ['a.'.repeat(20_000), 'a@'.repeat(20_000), '<'.repeat(40_000), '-'.repeat(40_000)])
        rules.noLinks(rules.clean(bait, 5000));
      expect(rules.parseCount(`1${' '.repeat(100_000)}x`)).toBeNull();
    });
    expect(time).toBeLessThan(1500);
  });
});

describe('tags and titles', () => {
  test.each([
    ['Dragon/Toy', { ok: true, tag: 'dragon toy', changed: true }],
    ['  Dragon   Toy ', { ok: true, tag: 'dragon toy', changed: false, text: '' }],
    ["'dragon-'", { ok: true, tag: 'dragon' }],
    ['café crème', { ok: true, tag: 'café crème', n: 10 }],
    ['ドラゴン 🐉', { ok: false, problem: 'empty' }],
    ['articulated dragon xy', { ok: false, text: 'Too long: 21 of 20 characters. Use a shorter phrase.' }],
  ])('tag %j', (text, checked) => {
    expect(rules.checkTag(text)).toMatchObject(checked);
  });

  test('a tag list keeps thirteen tags, without duplicates', () => {
    const many = Array.from({ length: 15 }, (_, i) => `tag ${i}`);
    expect(rules.tagList(many)).toMatchObject({
      tags: many.slice(0, 13),
      dropped: [{ why: 'full' }, { why: 'full' }],
    });
    expect(rules.tagList(['Dragon Toy', 'dragon toy', 7])).toEqual({
      tags: ['dragon toy'],
      dropped: [{ tag: '', why: 'not text' }],
    });
    expect(rules.tagList(many, 'tiktok').tags).toEqual([]);
  });

  test('a title for Etsy has no character that Etsy refuses', () => {
    const title = 'Vase & Lamp&Café: Boho Decor: 8" ✨ Gift';
    expect(rules.cleanTitle(title).title).toBe('Vase & Lamp and Café: Boho Decor, 8" Gift');
    expect(rules.cleanTitle(title, 'tiktok').title).toBe(title);
    expect(rules.cleanTitle('Stand for 1:64 and 1:43 Cars').title).toBe('Stand for 1:64 and 1/43 Cars');
    expect(rules.cleanTitle('Case for S24+ / S25+').title).toBe('Case for S24+ / S25 plus');
    expect(rules.cleanTitle('Case for S24+, S25+, S26').title).toBe('Case for S24+, S25 plus, S26');
  });

  test('a long title ends at a word', () => {
    const { title, cut } = rules.cleanTitle(`${'dragon - '.repeat(30)}`);
    expect(cut).toBe(true);
    expect(title).toMatch(/dragon$/);
    expect(title.length).toBeGreaterThan(130);
    expect(rules.cleanTitle('x'.repeat(200)).title).toHaveLength(140);
  });

  test.each([
    ['etsy', 141, '1 characters too long for Etsy.'],
    ['tiktok', 24, 'TikTok Shop needs at least 25 characters.'],
    ['tiktok', 30, 'Fits. TikTok Shop suggests 40 to 150 characters.'],
    ['tiktok', 100, ''],
    ['toString', 0, 'Add a title.'],
  ])('%s title of %i characters: %s', (place, n, text) => {
    expect(rules.checkTitle(letters(n), place).text).toBe(text);
  });
});

describe('search numbers', () => {
  test.each([
    ['12,345', 12345],
    ['12 345', 12345],
    ['12.345', 12345],
    ['1.2k', 1200],
    ['3.4M', 3400000],
    ['3,4k', 3400],
    ['1.234k', 1234],
    ['1,240k', 1240000],
    ['1.5', 2],
    ['< 20', 20],
    ['~20', 20],
    ['1,240 searches', 1240],
    ['1,234.56', null],
    ['12,34', null],
    ['-5', null],
    ['1e3', null],
    ['20 search', null],
    [5e9, 1e9],
    [-1, null],
  ])('%j reads as %j', (typed, count) => {
    expect(rules.parseCount(typed)).toBe(count);
  });

  test('phrases lose their bullets', () => {
    expect(['1. Dragon Fidget Toy', '- • dragon  fidget toy', '123. dragon'].map(rules.cleanPhrase)).toEqual([
      'dragon fidget toy',
      'dragon fidget toy',
      '123. dragon',
    ]);
  });

  const dragon = { keyword: 'dragon fidget toy', searches: 1240, listings: 18300 };
  test.each([
    ['Search phrase\tSearches\tListings\ndragon fidget toy\t1,240\t18,300'],
    ['dragon fidget toy 1,240 18,300'],
    ['dragon fidget toy, 1,240, 18,300'],
    ['99\nDragon fidget toy\r\n1,240\r\n18,300\r\n7'],
    ['dragon fidget toy | 1 | 18.3k\ndragon  fidget toy;1240'],
    ['dragon fidget toy,1240,18300'],
  ])('%j is one row', (paste) => {
    expect(rules.parseInsights(paste)).toEqual([dragon]);
  });

  test('over a million searches are one number', () => {
    expect(rules.parseInsights('necklace 1,240,300')).toEqual([
      { keyword: 'necklace', searches: 1240300, listings: null },
    ]);
  });

  test('an empty cell of a spreadsheet keeps its place', () => {
    expect(rules.parseInsights('dragon\t\t18,300')).toEqual([
      { keyword: 'dragon', searches: null, listings: 18300 },
    ]);
  });

  test('at most fifty phrases are read, and numbers of the others are ignored', () => {
    const lines = Array.from(
      { length: 51 },
      (_, i) => `toy ${String.fromCharCode(97 + (i % 26))}${i >= 26 ? 'x' : ''}`,
    );
    const rows = rules.parseInsights([...lines, '5', '6'].join('\n'));
    expect(rows).toHaveLength(50);
    expect(rows.every((row) => row.searches === null)).toBe(true);
  });

  test('phrases are ranked by searches per listing', () => {
    const rows: [string, unknown, unknown][] = [
      ['none', null, 5],
      ['rare', 40, 1],
      ['crowd', 60, 10000],
      ['dragon', 1240, 18300],
      ['flexi', '3.4k', '12k'],
      ['lonely', 100, 0],
      ['Dragon ', 1, 1],
    ];
    const ranked = rules.rank(rows.map(([keyword, searches, listings]) => ({ keyword, searches, listings })));
    expect(
      ranked.map((row) => `${row.rank} ${row.keyword} ${rules.per100Text(row.per100)} ${row.level}`),
    ).toEqual([
      '1 lonely 10000 strong',
      '2 flexi 28 strong',
      '3 dragon 6.8 good',
      '4 crowd 0.6 crowded',
      '5 rare 4000 few',
      '6 none - unknown',
    ]);
  });
});

describe('a listing from the AI', () => {
  const answer = (more: object = {}) =>
    `Here you go:\n\`\`\`json\n${JSON.stringify({ title: 'Dragon toy', description: 'A toy.', tags: ['dragon'], ...more })}\n\`\`\``;
  const parse = (more: object, options?: object) => {
    const parsed = rules.parseListing(answer(more), options);
    if (!parsed.ok) throw new Error(parsed.error);
    return parsed;
  };

  test('may be plain text instead of JSON', () => {
    const text =
      "Here's your listing!\n\n**Title:** Wedding Cookies\n\n**Tags:** wedding cookies, favors\n\n## Description\nEach has your initials [1].\n\n- Size: 3 in\n\n---\n\nFor you: I assumed 3 inches.";
    expect(rules.parseListing(text)).toMatchObject({
      ok: true,
      listing: {
        title: 'Wedding Cookies',
        tags: ['wedding cookies', 'favors'],
        description: 'Each has your initials.\n\n- Size: 3 in',
      },
    });
  });

  test('keeps the marketplace’s limits and says what was changed', () => {
    const ranked = rules.rank(['dragon gift', 'desk toy', 'flexi dragon'].map((keyword) => ({ keyword })));
    const tags = [...Array.from({ length: 10 }, (_, i) => `tag ${i}`), 'x'.repeat(21), 'y'.repeat(21)];
    const { listing, fixes } = parse(
      {
        title: 'dragon '.repeat(30),
        tags,
        description: 'Lovely.\\nSee photos for size.\nVisit www.x.example for more!',
      },
      { ranked },
    );
    expect(listing.description).toBe('Lovely.');
    expect(listing.tags.slice(10)).toEqual(['dragon gift', 'desk toy', 'flexi dragon']);
    expect(fixes).toEqual([
      "The title was cut to Etsy's 140 characters.",
      "A link or email was taken out (Etsy doesn't allow them in listings).",
      '2 tags were longer than 20 characters and left out.',
      '3 tags were added from your search phrases.',
    ]);
  });

  test('may have its tags in one text and its description in a list, and loses its source marks', () => {
    const { listing } = parse({
      tags: 'dragon toy, desk pet',
      description: [
        'A toy buyers love [1] and keep [1, 2].',
        '- Size: [size], about [80] mm ([3] in) [1]',
        '- Pieces: [2]',
      ],
    });
    expect(listing).toMatchObject({
      tags: ['dragon toy', 'desk pet'],
      description: 'A toy buyers love and keep.\n- Size: [size], about [80] mm ([3] in)\n- Pieces: [2]',
    });
  });

  test('for TikTok Shop has no tags and asks for a longer description', () => {
    const { listing, fixes } = parse({}, { place: 'tiktok' });
    expect(listing.tags).toEqual([]);
    expect(fixes).toEqual(['TikTok Shop needs a description of more than 80 characters. Add a few details.']);
  });

  test.each([
    ['no braces', "The AI didn't send a listing Pelmora could read. Try again."],
    ['[{"a":1},{"b":2}]', "The AI didn't send a listing Pelmora could read. Try again."],
    ['x'.repeat(40001), "The AI's answer was too long, so it wasn't used. Try again."],
    ['{"title": 5}', "The AI's listing had no title. Try again."],
    ['{"error": "sorry"}', "The AI's listing had no title. Try again."],
    ['{"title": "A"}', "The AI's listing had no description. Try again."],
  ])('is rejected with a message: %.20s…', (text, error) => {
    expect(rules.parseListing(text)).toEqual({ ok: false, error });
  });

  test.each([
    [
      { low: 12, high: '$18.50' },
      { low: 12, high: 18.5, currency: 'USD' },
    ],
    [
      { low: 0, high: 9, currency: 'cad' },
      { low: 9, high: 9, currency: 'CAD' },
    ],
    [
      { low: 20, high: 10, currency: 'JPY' },
      { low: 10, high: 20, currency: 'USD' },
    ],
    [{ low: '12-15' }, { low: 1215, high: 1215 }],
    [{ low: '12,50 €', high: '1.250', currency: 'EUR' }, null],
    [
      { low: '1.250,00', high: '2.400' },
      { low: 1250, high: 2400 },
    ],
    [{ low: 1, high: 500 }, null],
    [{ low: 0.001 }, null],
    [[1], null],
  ])('price %j', (price, expected) => {
    const got = rules.cleanPrice(price);
    if (expected) expect(got).toMatchObject(expected);
    else expect(got).toBeNull();
  });

  test('has a price only if there are web notes', () => {
    const price = { low: 12, high: 18.5, currency: 'CAD', basis: 'five shops' };
    expect(parse({ price }).listing.price).toBeNull();
    const { listing } = parse(
      { price, tips: ['ok', 'Show a hand for size.', 'www.x.example', 'fourth'] },
      { notes: 'Five shops ask CA$10.99 to $22.' },
    );
    expect(rules.listingText(listing)).toBe(
      'Etsy listing\n\nTitle (10 of 140 characters):\nDragon toy\n\nTags (1 of 13):\ndragon\n\nDescription:\nA toy.\n\n' +
        'Price estimate (from web research, not marketplace data): CA$12 to CA$18.50 - five shops\n\nTips:\n- Show a hand for size.\n',
    );
  });

  test.each([
    ['Most ask $15 to 30, some $9.99.', 'USD', [12, 30]],
    ['Between 20 and 35 USD', 'USD', [20, 35]],
    ['**€14,50**–€1,200', 'EUR', [14.5, 40]],
    ['Sellers ask 14 to 25 US dollars.', 'USD', [14, 25]],
    ['|Shop|Price (USD)|\n|-|-:|\n|A|14.50|\n|B|16 - 30|', 'USD', [14.5, 30]],
    ['Price (USD): 15 to 20', 'USD', [15, 20]],
    ['Prices in US dollars:\n- Low: 14\n- High: 25', 'USD', [14, 25]],
    ['||Low|High|\n|-|-|-|\n|Price (USD)|14|25|', 'USD', [14, 25]],
    ['Anbieter verlangen 14,50 bis 1.250 €.', 'EUR', [14.5, 40]],
    ['From $60 on.', 'USD', null],
    ['30 mm tall, 4.8 stars, €20', 'USD', null],
    ['From 15 to 20 cm', 'USD', null],
  ])('an estimate of 12 to 40 is limited by the notes %j in %s to %j', (notes, currency, range) => {
    const { price } = parse({ price: { low: 12, high: 40, currency } }, { notes }).listing;
    expect(price && [price.low, price.high]).toEqual(range);
  });

  test('the prompt fits the marketplace', () => {
    const etsy = rules.listingPrompt({
      product: 'Dragon <b>',
      ranked: rules.rank([{ keyword: 'dragon', searches: 1240, listings: 18300 }]),
    });
    expect(etsy.system).toContain('"tags": [13 strings]');
    expect(etsy.task).toContain('listing for: Dragon\n');
    expect(etsy.task).toContain('- dragon | searches 1240 | listings 18300 | Good');
    const tiktok = rules.listingPrompt({ place: 'tiktok', notes: 'NOTES', checked: true });
    expect(tiktok.system).toContain('at most 255 characters (best 40 to 150), at least 25, with');
    expect(tiktok.task).toMatch(/- \(none given\)\n\nNOTES$/);
  });
});
