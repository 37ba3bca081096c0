import { expect, test } from 'vitest';
import { partsCatalogue } from '../../parts/back/api.js';
import { loadCatalog } from '../../studio/back/api.js';
import { defaultChoice, encodeCode } from '../core/buyer_code.js';
import {
  addDesign,
  keepFixed,
  letChoose,
  newDraft,
  payloadOf,
  previewOf,
  setFixed,
  wordsWrong,
} from '../core/draft.js';
import { wordsIn } from '../core/offer_link.js';
import { isTextField } from '../core/source.js';
import { design, offer } from '../fixtures/offers.js';
import { unwritten } from '../core/words.js';
import { buildOffer } from './offers.js';
import { decodeAll } from './orders.js';
import { linkOf, pageOffer } from './page_offer.js';
import { listSources } from './sources.js';

const sources = listSources(await loadCatalog(), partsCatalogue());
const context = { sources, blocked: [] };

function drafted(key: string) {
  const draft = newDraft();
  draft.title = 'Gifts';
  addDesign(
    draft,
    sources.find((source) => source.key === key)!,
  );
  const [one] = draft.designs;
  const field = (name: string) => one.src.fields.find((setting) => setting.key === name)!;
  return { draft, one, field };
}

/** Returns the row for an order with these texts by the buyer. */
function ordered(saved: ReturnType<typeof buildOffer>, ...texts: string[]) {
  const page = pageOffer(saved);
  const made = encodeCode(page, { ...defaultChoice(page, 0), texts });
  if (!made.ok) throw new Error(made.error);
  const [row] = decodeAll(made.code, [saved], context).rows;
  return row;
}

test('the sample texts of a design never get onto a piece that is sold', () => {
  const lettered = sources.filter(({ fields }) => fields.some(isTextField));
  expect(lettered.length).toBeGreaterThan(130);
  const samples = lettered.flatMap(({ key, fields }) => {
    const { draft, one } = drafted(key);
    // Like older offers, this one lacks the seller's texts.
    const saved = buildOffer({ ...payloadOf(draft), title: 'Gifts' }, sources);
    const row = ordered(saved, ...one.texts.map(({ max }) => 'Xq'.slice(0, max)));
    if (!row.ok) return [`${key}: ${row.error}`];
    return fields
      .filter(isTextField)
      .filter((field) => !['', 'X', 'Xq'].includes(String(row.params[field.key] ?? field.default)))
      .map((field) => `${key} ${field.key}: ${String(row.params[field.key])}`);
  });
  expect(samples).toEqual([]);
});

test("a dog tag has the buyer's and the seller's texts, and every preview shows both", () => {
  const { draft, one, field } = drafted('design:bone_name_dog_tag');
  expect(one.texts).toMatchObject([
    { label: 'Name', req: true },
    { label: 'Phone (back)', req: false },
  ]);
  expect(unwritten(one.src, one)).toBe('');
  keepFixed(one, 'phone');
  expect(unwritten(one.src, one)).toBe('No text: Phone (back)');
  setFixed(one, field('phone'), '555 7788');
  expect(previewOf(draft, one).texts).toEqual(['Name', '555 7788']);
  const saved = buildOffer(payloadOf(draft), sources);
  expect(wordsIn(linkOf(saved, 'https://x.example'))).toEqual(['555 7788']);
  expect(ordered(saved, 'Rex')).toMatchObject({
    params: { name: 'Rex', phone: '555 7788' },
    preview: { texts: ['Rex', '555 7788'] },
  });
});

test("the preview shows the seller's text if buyers type none", () => {
  const { draft, one, field } = drafted('maker:name_sign:keychain');
  keepFixed(one, 'text');
  expect(wordsWrong(draft)).toBe('"Name keychain": type a text for "Text", or let buyers type it.');
  setFixed(one, field('text'), 'MOM');
  expect(wordsWrong(draft)).toBe('');
  expect(previewOf(draft, one)).toMatchObject({ texts: ['MOM'] });
  const row = ordered(buildOffer(payloadOf(draft), sources));
  expect(row.preview).toMatchObject({ texts: ['MOM'] });
  expect(row.preview).not.toHaveProperty('own');
});

test('buyers separate the names for a set of tags with commas, and too many names are an error', () => {
  const { draft, one } = drafted('design:gift_name_tags');
  expect(one.texts).toMatchObject([{ label: 'Up to 9 names, with commas', max: 40 }]);
  const saved = buildOffer(payloadOf(draft), sources);
  expect(ordered(saved, 'Mia, Ben, Zoë')).toMatchObject({ ok: true, params: { names: 'Mia, Ben, Zoë' } });
  expect(ordered(saved, 'A,B,C,D,E,F,G,H,I,Jo,Kim')).toMatchObject({
    ok: false,
    error: '"Names, with commas": Only 9 names fit. Left over: Jo, Kim.',
  });
});

test('buyers are asked for all required letters, and an older offer that lacks one gives an error', () => {
  const { one } = drafted('design:initial_bookends');
  expect(one.texts.map(({ field }) => field)).toEqual(['one', 'two']);
  const old = buildOffer(
    offer(design('design:initial_bookends', { texts: [{ field: 'one', label: '', max: 2, req: false }] })),
    sources,
  );
  expect(ordered(old, 'K')).toMatchObject({
    ok: false,
    error: '"Right letter": Nothing can be made without it.',
  });
});

test("line breaks in the seller's text are kept", () => {
  const { draft, one, field } = drafted('design:fondant_message_embosser');
  keepFixed(one, 'words');
  setFixed(one, field('words'), 'Happy\nBirthday\n\nMia');
  expect(ordered(buildOffer(payloadOf(draft), sources))).toMatchObject({
    params: { words: 'Happy\nBirthday\nMia' },
    preview: { texts: ['Happy Birthday Mia'] },
  });
  setFixed(one, field('words'), 'a\nb\nc\nd');
  expect(wordsWrong(draft)).toBe('"Fondant message embosser", Message: Only 3 lines fit. Left over: d.');
  expect(letChoose(draft, one, field('words'))).toBe('');
});
