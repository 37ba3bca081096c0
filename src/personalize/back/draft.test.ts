import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { partsCatalogue } from '../../parts/back/api.js';
import { loadCatalog } from '../../studio/back/api.js';
import { colorsOf, defaultChoice } from '../core/buyer_code.js';
import {
  addDesign,
  copyOf,
  isOpen,
  keepFixed,
  letChoose,
  newDraft,
  payloadOf,
  previewOf,
  parseDraft,
  setFixed,
  setSizes,
  toggleChoice,
  toggleColor,
  serializeDraft,
} from '../core/draft.js';
import { PRESETS } from '../core/named_colors.js';
import { buildOffer } from './offers.js';
import { pageOffer } from './page_offer.js';
import { listSources } from './sources.js';

const sources = listSources(await loadCatalog(), partsCatalogue());
const sourceOf = (key: string) => sources.find((source) => source.key === key)!;

function drafted(...keys: string[]) {
  const draft = newDraft();
  draft.title = 'Gifts';
  for (const key of keys) addDesign(draft, sourceOf(key));
  const [design] = draft.designs;
  const field = (key: string) => design.src.fields.find((one) => one.key === key)!;
  return { draft, design, field };
}

test('every source can be saved as an offer without changes, and buyers see the same preview as the seller', () => {
  const faults: string[] = [];
  for (const { key } of sources) {
    const { draft, design } = drafted(key);
    try {
      const saved = buildOffer(payloadOf(draft), sources);
      const page = pageOffer(saved);
      const { font, colors } = previewOf(draft, design);
      const { accent: _own, ...sent } = colors;
      expect({
        font: page.designs[0].fonts[0] ?? 'montserrat',
        colors: colorsOf(page, defaultChoice(page, 0)),
      }).toEqual({ font, colors: sent });
      const copy = buildOffer(payloadOf(copyOf(saved, sources)), sources, saved.id, saved.created);
      expect(copy).toEqual(saved);
    } catch (error) {
      faults.push(`${key}: ${(error as Error).message}`);
    }
  }
  expect(faults).toEqual([]);
});

test('the preview of a design without text shows its picture or its name', () => {
  const wordless = sources.flatMap(({ key }) => {
    const { draft, design } = drafted(key);
    return design.texts.length === 0 ? (previewOf(draft, design).own ?? key) : [];
  });
  expect(wordless.length).toBeGreaterThan(100);
  const missing = wordless.filter((own) => {
    const [, of, file] = typeof own === 'string' ? [] : (own.picture?.split('/') ?? []);
    return !existsSync(`src/${of}/page/assets/${file}`);
  });
  expect(missing).toEqual([]);

  const { draft, design, field } = drafted('maker:name_sign:keychain');
  expect(previewOf(draft, design).own).toBeUndefined();
  keepFixed(design, field('text').key);
  expect(previewOf(draft, design).own).toEqual({ name: 'Name keychain', picture: null });
});

test('a draft is the same after a restart', () => {
  const { draft, design, field } = drafted('maker:name_sign:keychain', 'design:name_bowl_stand');
  setFixed(design, field('border'), true);
  const again = parseDraft(serializeDraft(draft), sources);
  expect(payloadOf(again)).toEqual(payloadOf(draft));
  expect(again.designs[0].src).toBe(design.src);
});

test.each([
  ['silhouette_pet_id_tag', 'tag', 'pet_color'],
  ['name_cookie_stamp', 'stamp', 'face'],
  ['bone_name_dog_tag', 'bone', 'ink'],
])('buyers of a %s can also pick its text color', (id, base, text) => {
  const { design } = drafted(`design:${id}`);
  expect(design.colors.map(({ field, role }) => [field, role])).toEqual([
    [base, 'base'],
    [text, 'text'],
  ]);
});

test('color choices keep their colors when the palette changes', () => {
  const { draft, design } = drafted('maker:name_sign:keychain');
  design.colors[0].opts = [0, 2, 5];
  toggleColor(draft, PRESETS[2]);
  expect(design.colors[0].opts).toEqual([0, 4]);
  toggleColor(draft, { hex: '#ff7a59', name: 'Coral' });
  expect(design.colors[0].opts).toEqual([0, 4, 7]);
  for (const color of PRESETS) toggleColor(draft, color, true);
  expect({ colors: draft.palette.length, error: draft.err }).toEqual({
    colors: 16,
    error: 'Up to 16 colors.',
  });
});

test('buyers get at most two text boxes', () => {
  const { draft, design } = drafted('design:tombstone_yard_sign');
  design.texts[0].max = 40;
  const others = design.src.fields.filter(
    ({ type, key }) => type === 'text' && key !== design.texts[0].field,
  );
  expect(letChoose(draft, design, others[0])).toBe('');
  expect(design.texts[1]).toMatchObject({ max: Math.min(20, others[0].max!), req: false });
  expect(letChoose(draft, design, others[1])).toBe('Buyers can fill in up to 2 text boxes.');
  keepFixed(design, others[0].key);
  expect(letChoose(draft, design, others[1])).toBe('');
});

test('buyers are asked only for texts that their piece has', () => {
  const { draft, design, field } = drafted('maker:ring_maker:ring');
  const asked = () => design.texts.map((text) => text.field);
  expect(asked()).toEqual(['engrave']);
  setFixed(design, field('style'), 'signet');
  letChoose(draft, design, field('signet_text'));
  expect(asked()).toEqual(['engrave', 'signet_text']);
  setFixed(design, field('style'), 'plain');
  expect(asked()).toEqual(['engrave']);
});

test('the first sizes are around the default, and sizes out of range are ignored', () => {
  const { draft, design, field } = drafted('maker:name_sign:keychain');
  letChoose(draft, design, field('kc_width'));
  expect(design.size).toEqual({
    field: 'kc_width',
    values: [48, 75],
    labels: ['48 mm (1.89 in)', '75 mm (2.95 in)'],
  });
  setSizes(design, field('kc_width'), [40, null, 500, 60]);
  expect(design.size!.values).toEqual([40, 60]);
});

test('the preview changes with the style of the piece', () => {
  const { draft, design, field } = drafted('maker:name_sign:keychain');
  const looks = () => {
    const { shape, colors } = previewOf(draft, design);
    return [shape, Object.keys(colors).toSorted().join(' ')];
  };
  expect(looks()).toEqual(['bubble', 'base text']);
  setFixed(design, field('style'), 'plate');
  expect(looks()).toEqual(['tag', 'base text']);
  setFixed(design, field('style'), 'letters');
  expect(looks()).toEqual(['bubble', 'accent text']);
  expect(isOpen(design, field('sign_width'))).toBe(false);

  // If buyers pick the style, the preview shows the first one.
  letChoose(draft, design, field('style'));
  expect(looks()).toEqual(['bubble', 'base text']);
  toggleChoice(design, field('style'), 'outline');
  expect(looks()).toEqual(['tag', 'base text']);
});
