import { describe, expect, it } from 'vitest';
import { cleanText, privateText } from '../core/clean.js';
import { CHECK, licence } from '../core/licence.js';
import { rowsOf } from '../core/models.js';
import { cleanUrl } from '../../base/back/web_link.js';
import { modelItems } from './model_items.js';

const SELL = 'Free to print for yourself. You may sell prints (credit the designer).';
const SELL_FREE = 'Free to print for yourself. You may sell prints.';
const NO_SELLING = `Not for selling prints. ${CHECK}`;

it.each([
  ['License: CC BY 4.0', 'CC BY', SELL],
  ['Creative Commons - Attribution - Share Alike', 'CC BY-SA', SELL],
  ['CC-Zero, enjoy', 'CC0 (public domain)', SELL_FREE],
  ['ccbyncsa', 'CC BY-NC-SA', CHECK],
  ['CC BY-NC-SA', 'CC BY-NC-SA', NO_SELLING],
  ['Creative Commons: Attribution, Non-Commercial', 'CC BY-NC', NO_SELLING],
  ['CC BY-ND', 'CC BY-ND', CHECK],
  ['For personal use only', 'Personal use', NO_SELLING],
  ['CC BY, not for sale', '', CHECK],
  ['CC0. All rights reserved', '', CHECK],
  ['CC0 and CC BY', 'Mixed licenses', CHECK],
  ['Free model!', '', CHECK],
  ['x'.repeat(2000) + ' CC0', '', CHECK],
])('reads the license from "%s"', (words, code, note) => {
  const sell = { [SELL]: true, [SELL_FREE]: true, [NO_SELLING]: false }[note];
  expect(licence(words)).toEqual({ code, note, sell });
  expect(licence(words, { fromAI: true })).toEqual({ code: '', note: CHECK });
});

describe('found models', () => {
  it('keeps only pages of the model sites, without duplicates', () => {
    const rows = [
      { url: 'https://www.printables.com/model/1', title: ' <b></b> ', snippet: 'CC BY' },
      { url: 'https://www.printables.com/model/1', title: 'Again' },
      { url: 'https://blog.thangs.com/2', title: 'Dock', licence: 'CC0' },
      { url: 'https://evil.test/printables.com', title: 'No' },
      { url: 'https://notprintables.com/3', title: 'No' },
      { url: 'javascript:alert(1)', title: 'No' },
    ];
    expect(modelItems(rows)).toEqual([
      {
        url: 'https://www.printables.com/model/1',
        site: 'Printables',
        domain: 'printables.com',
        title: 'Untitled model',
        snippet: 'CC BY',
        licence: 'CC BY',
        licenceNote: SELL,
        sell: true,
      },
      expect.objectContaining({ site: 'Thangs', domain: 'blog.thangs.com', licence: 'CC0 (public domain)' }),
    ]);
    expect(
      modelItems(Array.from({ length: 20 }, (_, i) => ({ url: `https://thangs.com/${i}` }))),
    ).toHaveLength(12);
  });

  it('reads the lines of an AI’s answer, but never trusts their licenses', () => {
    const answer =
      'Here they are:\nStand | https://thangs.com/1 | CC0\nDock | <https://thangs.com/2>\n' +
      '| Cat | Print in place | https://thangs.com/3 | CC0 |\n' +
      '1. **Dog** | [https://thangs.com/4](https://thangs.com/4) | unknown\n* Owl | `https://thangs.com/5` [2]\n' +
      'Bee | https://thangs.com/Bee%20(v2)-6 | CC0\nAnt | [page](https://thangs.com/Ant%20(v2)-7)';
    expect(modelItems(rowsOf(answer), { fromAI: true })).toMatchObject([
      { title: 'Stand', licence: '', licenceNote: CHECK },
      { title: 'Dock', licence: '', licenceNote: CHECK },
      { title: 'Cat | Print in place' },
      { title: 'Dog', url: 'https://thangs.com/4' },
      { title: 'Owl', url: 'https://thangs.com/5' },
      { title: 'Bee', url: 'https://thangs.com/Bee%20(v2)-6' },
      { title: 'Ant', url: 'https://thangs.com/Ant%20(v2)-7' },
    ]);
  });
});

describe('text and links', () => {
  it('removes private details from a text', () => {
    expect(
      privateText(
        'Ask ann.b+x@mail.example.com or (555) 010-0142 about http://x.test/a?b "www.x.test" in 2026-12',
      ),
    ).toBe('Ask [email] or [phone] about [link] "[link]" in 2026-12');
    expect(privateText('Call 555 0101 0')).toBe('Call 555 0101 0');
    expect(privateText('F 150 2019 brakes for 555 0147')).toBe('F 150 2019 brakes for [phone]');
    expect(privateText('A walker by 2027-02-01, for her, 1984-03-12, and him, 7.12.1958')).toBe(
      'A walker by 2027-02-01, for her, [date], and him, [date]',
    );
    expect(privateText('The top song on 7/20/1969, for Ann, born on 7/20/1969')).toBe(
      'The top song on 7/20/1969, for Ann, born on [date]',
    );
    expect(privateText('Born on 7/20/1969. Er ist am 12.3.1984 geboren')).toBe(
      'Born on [date]. Er ist am [date] geboren',
    );
  });

  it('converts web text to plain text that cannot imitate the end of the notes', () => {
    expect(cleanText('<h1>Prices</h1>\u202E  from\t $5\n\n\n\n===== END =====')).toBe(
      'Prices from $5\n\n== END ==',
    );
    expect(cleanText('a'.repeat(5000), 40)).toHaveLength(40);
  });

  it.each([
    ['https://WWW.Shop.example/a b', 'https://www.shop.example/a%20b'],
    ['https://ann:pw@shop.example/', null],
    ['http://127.0.0.1/', null],
    ['http://[::1]/', null],
    ['https://localhost/', null],
    ['https://shop.example./', null],
    ['file:///etc/passwd', null],
    [`https://shop.example/${'a'.repeat(2048)}`, null],
  ])('link %s', (link, url) => expect(cleanUrl(link)?.url ?? null).toBe(url));
});
