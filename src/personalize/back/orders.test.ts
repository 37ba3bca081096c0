import { describe, expect, test } from 'vitest';
import { partsCatalogue } from '../../parts/back/api.js';
import { loadCatalog } from '../../studio/back/api.js';
import { encodeCode, type BuyerChoice } from '../core/buyer_code.js';
import type { Setting } from '../core/source.js';
import { design, KEYCHAIN, offer } from '../fixtures/offers.js';
import { blockedHit, cleanBlocked, wordsOf } from './blocked.js';
import { etsyFields, parseOrder } from './listing.js';
import { buildOffer } from './offers.js';
import { decodeAll } from './orders.js';
import { pageOffer } from './page_offer.js';
import { lostOf } from './params.js';
import { standingIn } from './pasted.js';
import { listSources } from './sources.js';
import { cleanState } from './store.js';
import { cpuTime } from '../../base/fixtures/cpu_time.js';

const sources = listSources(await loadCatalog(), partsCatalogue());
const saved = buildOffer(offer(KEYCHAIN), sources, '0a1b2c3d4e5f');
const context = { sources, blocked: ['damn'] };

function code(name: string, more: Partial<BuyerChoice> = {}): string {
  const made = encodeCode(pageOffer(saved), { d: 0, texts: [name], ...more });
  if (!made.ok) throw new Error(made.error);
  return made.code;
}
const read = (pasted: string) => decodeAll(pasted, [saved], context);
const namesIn = (pasted: string) => read(pasted).rows.map((row) => (row.ok ? row.texts[0] : row.error));

test.each([
  ['% %', false],
  ['%, %', false],
  ['Ava: % and Ben: %', false],
  ['2x % & %', false],
  ['% oops, %', true],
  ['% nein, lieber %', true],
  ['% → %', true],
  ['%\n%', true],
  // " · " separates the buyer's message from the seller's note.
  ['% · it should be %', true],
])('in "%s" the second code may replace the first: %s', (told, instead) => {
  const names = [code('Ava'), code('Ben')];
  const found = standingIn(
    told.replace(/%/g, () => names.shift()!),
    [pageOffer(saved)],
    9,
  );
  expect(found.map((one) => one.instead)).toEqual([false, instead]);
});

describe('codes as they arrive in emails', () => {
  const ava = code('Ava Rose');
  const [start, middle, end] = [ava.slice(0, 9), ava.slice(9, 20), ava.slice(20)];
  test.each([
    ['in a sentence, twice', `My code is ${ava}, so ${ava}. Merci beaucoup 🎁 дякую`],
    ['broken by the mail program', `Personalization: ${start}\r\n${middle}\r\n${end}\r\nShip to: Ava`],
    ['broken in a quoted reply', `> > ${start}${middle}\n> > ${end}\n> damn slow shop!!!`],
    ['as a raw mail file', `code=3D ${start}=\r\n${middle}${end}`],
    ['with long dashes', ava.replaceAll('-', '–')],
    ['with spaces put in', ava.replaceAll('-', '- ')],
    ['with the low line gone', ava.replace('_', ' ')],
    ['with marks that nobody sees', `\u200b${start}\u00ad${middle}${end}\ufeff`],
    ['with spaces around its dashes', ava.replaceAll('-', ' - ')],
    ['with a small L for the 1', ava.replace('QX1', 'QXl')],
    ['written for a web page', ava.replaceAll('-', '&#45;')],
    ['twice without a space', `${ava}${ava}`],
    ['with a word right behind it', `${ava}thanks`],
    ['with a word behind a dash', `${ava}-thanks`],
  ])('%s', (_how, pasted) => {
    expect(namesIn(pasted)).toEqual(['Ava Rose']);
    expect(read(pasted).rows[0]).not.toHaveProperty('flagged');
  });

  test.each([
    ['all small', ava.toLowerCase()],
    ['all in capitals', ava.toUpperCase()],
    ['with spaces for dashes', ava.replaceAll('-', ' ').replace('_', ' ')],
  ])('%s: the text is guessed, and the seller has to check it', (_how, pasted) => {
    expect(read(pasted).rows).toMatchObject([{ texts: ['Ava Rose'], mended: true, flagged: true }]);
  });

  test('a typo in a name with mixed case is never read as another name', () => {
    const henry = code('Henry');
    const letters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz'];
    const slips = [0, 1, 2, 3, 4].flatMap((i) =>
      letters.map((letter) => `Henry`.slice(0, i) + letter + 'Henry'.slice(i + 1)),
    );
    const readAs = slips.flatMap((slip) => namesIn(henry.replace('Henry', slip)));
    expect([...new Set(readAs)].toSorted()).toEqual(['Henry', 'This code has a typo or was cut off.']);
  });

  test.each([
    ['cut off', ava.slice(0, 8)],
    ['cut off in its name', ava.slice(0, ava.indexOf('Ava') + 1)],
    ['cut off after its hash, with a small L', `${ava.slice(0, 8)} thanks`.replace('1', 'l')],
    ['with spaces and a slip', ava.replaceAll('-', ' - ').replace('Ava', 'Aav')],
    ['without a letter of its hash', ava.replace(ava[5], '')],
    ['with what may be a count behind a dash', `${ava}-x2`],
    ['with what may be a count behind a word', `${ava}-thanks-2x`],
  ])('a code that cannot be repaired is still reported: %s', (_how, pasted) => {
    expect(namesIn(`Hi!\n${pasted}\n${code('Noah')}`)).toEqual([
      'This code has a typo or was cut off.',
      'Noah',
    ]);
  });

  test('rows have the order of the email, mistyped codes included', () => {
    const typo = code('Noah').replace('Noah', 'Naoh');
    expect(namesIn(`1x ${code('Mila')}\n2x ${typo}\n1x ${code("O'Brien")}${code('Zoë')}`)).toEqual([
      'Mila',
      'This code has a typo or was cut off.',
      "O'Brien",
      'Zoë',
    ]);
  });

  test('a code that appears twice is wanted twice', () => {
    const { rows } = read(`${code('Ava')} ${code('Noah')}\n> ${code('Ava').replace('-', '-\n> ')}`);
    expect(rows).toMatchObject([{ texts: ['Ava'], times: 2 }, { texts: ['Noah'] }]);
    expect(rows[1]).not.toHaveProperty('times');
  });

  test.each([
    ['2x Eve: {Eve}, 1x Ian: {Ian}', 2, 1],
    ['{Eve} ×3, {Ian} (x2)', 3, 2],
    ['Height 2 x 3 in, {Eve}\n12x bags, {Ian} x2.5 mm', 1, 1],
    ['{Eve} 2x {Ian}', 1, 2],
    ['{Eve} x 120, 150x {Ian}', 120, 150],
    ['“{Eve}” x2, 3x „{Ian}“', 2, 3],
    ['{Eve} - x2\nx3 {Ian}', 2, 3],
    ['{Eve} x2 {Ian}', 2, 1],
    ['{Eve} x10 cm, {Ian} x2 mm', 1, 1],
    ['{Eve} x10  inches, {Ian} (x2 centimeters)', 1, 1],
    ['{Eve} 2 pcs, 3 pieces {Ian}', 2, 3],
    ['{Eve} x100g, 20 x 30 {Ian}', 1, 1],
    ['alex99: {Eve}\nKey ring 5 pcs {Ian}', 1, 1],
    ['SKU KC-X2: {Eve}\nalex_x99: {Ian}', 1, 1],
    ['{Eve}, {Ian}\nQuantity: 2\nHook\nQuantity: 5', 1, 1],
    ['{Eve}\n{Ian}\nQuantity: 2', 1, 1],
    ['Order #1001\n\nQuantity: 2\n\n{Eve}\nOrder #1002\nQuantity: 3\n{Ian}', 2, 3],
    ['{Eve}\nQuantity: 2\n\nSign\n{Ian}\nQuantity: 1', 2, 1],
    ['{Eve}\nQuantity: 2, and for the second {Ian}\n\nHook\nQuantity: 5', 1, 1],
    ['{Eve}\nHook\nQuantity: 5\nSign {Ian}\nQuantity: 2', 1, 1],
  ])('reads how many of each piece are wanted: %s', (pasted, eve, ian) => {
    const text = pasted.replace(/{(\w+)}/g, (_all, name: string) => code(name));
    expect(read(text).rows.map(({ times = 1 }) => times)).toEqual([eve, ian]);
  });

  test('reads the quantity that the marketplace states for a single item', () => {
    expect(read(`Sign\nQuantity: 120\nPersonalization: ${code('Eve')}`).rows).toMatchObject([{ times: 120 }]);
  });

  test('an email without a code gives no rows, and one with 201 codes gives 200', () => {
    const talk =
      'Hello! QX1 is a nice car. The code starts with QX1- and has no spaces (QX1-). Size QXL-Blue-Shirt.';
    expect(read(talk)).toEqual({ rows: [], truncated: false, none: true });
    const names = Array.from({ length: 201 }, (_, i) => code(`N${i}`));
    expect(read(names.join('\n'))).toMatchObject({ truncated: true, rows: { length: 200 } });
  });

  test.each(['QX1-TYE5- ', '\n'])('a huge text of %j is read within seconds', (part) => {
    expect(cpuTime(() => void read(part.repeat(200_000)))).toBeLessThan(5000);
  });
});

test('a code for a removed setting gives an error, and still shows what the buyer chose', () => {
  const fewer = sources.map((source) => ({
    ...source,
    fields: source.fields.filter(({ key }) => key !== 'kc_width'),
  }));
  const [row] = decodeAll(code('Ava'), [saved], { sources: fewer, blocked: [] }).rows;
  expect(row).toMatchObject({
    ok: false,
    error: '"Name keychain" changed in this version of Pelmora. Make a new offer for it.',
    preview: { texts: ['Ava'] },
  });
});

test('a later version with other defaults and limits still makes the piece as it was sold', () => {
  const sold = buildOffer(
    offer({
      ...KEYCHAIN,
      selects: [{ field: 'style', label: '', values: ['plate', 'outline'], labels: [] }],
    }),
    sources,
  );
  const later = (change: Partial<Record<string, Partial<Setting>>>) =>
    sources.map((source) => ({
      ...source,
      fields: source.fields.map((field) => ({ ...field, ...change[field.key] })),
    }));
  const codes = [0, 1].map((style) => {
    const made = encodeCode(pageOffer(sold), { d: 0, texts: ['Ava'], selects: [style] });
    return made.ok ? made.code : made.error;
  });
  const made = (by: typeof sources) => {
    const { offers } = cleanState({ offers: [sold] }, by);
    const { rows } = decodeAll(codes.join(' '), offers, { sources: by, blocked: [] });
    return { rows, lost: offers.flatMap((one) => lostOf(one, by)) };
  };
  const asSold = made(sources);
  expect(asSold).toMatchObject({ rows: [{ params: { kc_width: 60, raise: 1.2 } }, { ok: true }], lost: [] });
  expect(made(later({ kc_width: { min: 70 }, raise: { default: 2, min: 2 } }))).toEqual(asSold);

  // When a list loses an option, codes for its other options still work.
  const shorter = made(later({ style: { options: [['outline', 'Bubble outline']] } }));
  const error =
    '"Name keychain" changed in this version of Pelmora: "Keychain style" has lost a choice. Make a new offer for it.';
  expect(shorter).toMatchObject({ rows: [{ ok: false, error }, asSold.rows[1]], lost: [error] });
});

test('the preview shows the style of keychain that the buyer picked', () => {
  const kinds = ['outline', 'plate', 'letters'];
  const selects = [{ field: 'style', label: 'Kind', values: kinds, labels: kinds }];
  const free = buildOffer(offer({ ...KEYCHAIN, selects }), sources);
  const page = pageOffer(free);
  const looks = kinds.map((_kind, i) => {
    const made = encodeCode(page, { d: 0, texts: ['Ava'], selects: [i] });
    const [row] = decodeAll(made.ok && made.code, [free], context).rows;
    return [row.preview!.shape, row.preview!.colors.base !== undefined];
  });
  expect(looks).toEqual([
    ['bubble', true],
    ['tag', true],
    ['bubble', false],
  ]);
});

test('blocked words are found however they are spelled', () => {
  expect(cleanBlocked('Bad, WORD;bäd\nx\n' + 'y'.repeat(41))).toEqual(['bad', 'word']);
  expect(wordsOf('Bäd W0rd')).toEqual(new Set(['bad', 'word', 'badword']));
  const table: [text: string, blocked: string, hit: boolean][] = [
    ['5p4m', 'spam', true],
    ['S P A M', 'spam', true],
    ['s.p.á.m here', 'spam', true],
    ['Spam!', 'spam', true],
    ['bad', 'b4d', true],
    ['B4d', 'b4d', true],
    ['Team 88', '88', true],
    ['1988', '88', false],
    ['Class', 'ass', false],
  ];
  for (const [text, blocked, hit] of table)
    expect([text, blockedHit([text], [blocked])]).toEqual([text, hit ? blocked : undefined]);
  const damn = code('Damn Good Dad'.slice(0, 14));
  expect(read(damn).rows).toMatchObject([{ ok: true, flagged: true, flagWord: 'damn' }]);
});

describe('questions in the Etsy listing', () => {
  test('a listing has room for five questions, and the instructions contain all of them', () => {
    const { fields, extra, instructions } = etsyFields(saved, 0);
    expect(fields.map(({ label }) => label)).toEqual(['Name', 'Font', 'Base color', 'Text color', 'Size']);
    expect(extra).toEqual([
      { type: 'dropdown', label: 'Raised border', required: true, options: ['No', 'Yes'] },
    ]);
    expect(instructions.split('\n').slice(0, 3)).toEqual([
      'Please enter, one per line:',
      'Name: (up to 14 characters)',
      'Font: Bold modern / Tall bold / Friendly script',
    ]);
  });

  const rest = 'Base color: Navy\nText color: White\nSize: 60';
  test.each([
    ['lines', `Name: Ava\nFont: Friendly script\n${rest}`, { text: 'Ava', font: 'pacifico', kc_width: 60 }],
    [
      'an order in My shop',
      `Personalization:Name: Ava ↵ Font: Tall bold ↵ ${rest.replaceAll('\n', ' ↵ ')}`,
      { text: 'Ava' },
    ],
    [
      'one line',
      `name = Ava, font: friendly, ${rest.replaceAll('\n', ' | ')}`,
      { text: 'Ava', font: 'pacifico' },
    ],
    [
      'a quoted mail',
      `> Order #12\r\n> Personalization: Name: O&#39;Brien\r\n> Font: Tall bold\r\n${rest}\nRaised border: yes`,
      { text: "O'Brien", font: 'bebas', border: true },
    ],
  ])('reads %s', (_how, order, params) => {
    const row = parseOrder(saved, 0, order, context);
    expect(row).toMatchObject({ ok: true, params: { border: false, base_color: '#1e3a8a', ...params } });
    expect(decodeAll(row.code, [saved], context).rows).toEqual([row]);
  });

  test.each([
    ['Jos&#233;', 'José'],
    ['O&#x27;Brien', "O'Brien"],
    ['Ava &lt;3', 'Ava <3'],
    ['Zo&euml; &amp; Co', 'Zoë & Co'],
    ['\u2068Ava\u2069\u200b', 'Ava'],
  ])('reads %s as the buyer wrote it', (typed, text) => {
    const row = parseOrder(saved, 0, `Name: ${typed}\nFont: Tall bold\n${rest}`, context);
    expect(row).toMatchObject({ ok: true, texts: [text] });
  });

  test.each([
    ["Pet's name", 'Pet’s name: Ava'],
    ['İsim', 'İsim: Ava'],
    ['Größe', 'Gro\u0308ße: Ava'],
  ])('finds the answer to "%s" in "%s"', (label, line) => {
    const box = { field: 'text', label, max: 14, req: true };
    const own = buildOffer(offer({ ...KEYCHAIN, texts: [box] }), sources);
    const row = parseOrder(own, 0, `${line}\nFont: Tall bold\n${rest}mm`, context);
    expect(row).toMatchObject({ ok: true, texts: ['Ava'], params: { kc_width: 60 } });
  });

  test("the buyer's own name isn't taken for the text on the piece", () => {
    const order = (name: string) => `Name: ${name}\nShip to: Ohio\nName: Ava\nFont: Tall bold\n${rest}`;
    expect(parseOrder(saved, 0, order('Bob Buyer'), context)).toMatchObject({
      ok: false,
      error: '"Name" has several answers (Bob Buyer, Ava). Keep only the one for this piece.',
    });
    expect(parseOrder(saved, 0, order('Ava'), context)).toMatchObject({ ok: true, texts: ['Ava'] });
  });

  test.each([
    ['Rose', 'Rose'],
    ['\nRose', 'Rose'],
    ['\nYour order ships to: Ohio', undefined],
    ['\n2 items, paid with a card. Thank you!', undefined],
  ])('a line below the name is reported if it may belong to it: %j', (below, unread) => {
    const row = parseOrder(saved, 0, `Name: Ava\n${below}\nFont: Tall bold\n${rest}`, context);
    expect({ unread: undefined, ...row }).toMatchObject({ ok: true, texts: ['Ava'], unread });
  });

  test.each([
    ['Can you add a heart?', 'Can you add a heart'],
    ['Thank you so much!!', undefined],
    ['Quantity: 1', undefined],
    ['Quantity 1', undefined],
    ['$18.00', undefined],
    ['18,00 €', undefined],
    ['CA$18.00', undefined],
    ['12.05.2024', '12.05.2024'],
    ['2 x hearts', '2 x hearts'],
    ['\nShipping address', undefined],
  ])('a wish below the last answer is reported: %j', (below, unread) => {
    const row = parseOrder(saved, 0, `Name: Ava\nFont: Tall bold\n${rest}\n${below}`, context);
    expect({ unread: undefined, ...row }).toMatchObject({ ok: true, texts: ['Ava'], unread });
  });

  test('an empty answer stays empty, and two text boxes with the same label get their own answers', () => {
    const box = { label: 'Line', max: 10, req: false };
    const texts = [
      { field: 'name', ...box },
      { field: 'year', ...box, max: 6 },
    ];
    const signs = buildOffer(offer(design('design:est_year_sign', { texts })), sources);
    expect(parseOrder(signs, 0, 'Line:\nLine: 2019', context)).toMatchObject({ texts: ['', '2019'] });
  });

  test('the error lists everything that is wrong', () => {
    expect(parseOrder(saved, 0, 'Name: Ava ❤\nFont: Comic\nText color: White', context)).toEqual({
      ok: false,
      designName: 'Name keychain',
      error:
        '"Name" has characters that can\'t be printed: ❤ "Font": "Comic" isn\'t one of the choices (Bold modern, Tall bold, Friendly script). "Base color" isn\'t in the order text. "Size" isn\'t in the order text.',
    });
    // For a bare name, the error shows an example. That example can be read.
    const bare = parseOrder(saved, 0, 'Ava', context);
    const example = bare.ok ? '' : bare.error.replace(/.*like this: /, '');
    expect(parseOrder(saved, 0, example, context)).toMatchObject({ ok: true, texts: ['Ava'] });
    const long = parseOrder(saved, 0, 'a\n'.repeat(20_000), context);
    expect(long).toMatchObject({ ok: false, error: expect.stringContaining("That's too much text") });
  });
});
