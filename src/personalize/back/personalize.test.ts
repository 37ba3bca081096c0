import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import jsQR from 'jsqr';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { ModuleContext } from '../../base/back/context.js';
import { openDataFolder } from '../../base/back/data_folder.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openPage } from '../../base/fixtures/page.js';
import type { PersonalizeCalls } from '../core/channels.js';
import { colorsOf, defaultChoice, encodeCode, type BuyerChoice } from '../core/buyer_code.js';
import { fromHash, unpackOffer, type PageOffer } from '../core/offer_link.js';
import type { DesignDraft, OfferDraft, SavedOffer } from '../core/offer.js';
import type { ReadyRow } from '../core/order_row.js';
import { design, KEYCHAIN, offer } from '../fixtures/offers.js';
import { register } from './personalize.js';

/** Starts the module. Start it again with the same `dir` to test a restart. */
function start(dir = tempDir(), saveTo: string | null = null) {
  const fromPage = openPage();
  const asked: string[] = [];
  register({
    ...openDataFolder(() => dir),
    handle: fromPage.handle,
    log() {},
    inModels: (path) => (typeof path === 'string' && path.startsWith(dir) ? path : null),
    app: { packaged: true, path: () => '/desk' } as unknown as ModuleContext['app'],
    dialogs: {
      saveFile: async ({ path }) => (asked.push(path!), saveTo),
    } as ModuleContext['dialogs'],
  });
  const calls = fromPage.calls<PersonalizeCalls>('personalize');
  return { calls, dir, asked, file: join(dir, 'personalize.json') };
}

type Shop = ReturnType<typeof start>['calls'];

async function save(calls: Shop, draft: OfferDraft) {
  const answer = await calls.save(draft);
  if (!answer.ok) throw new Error(answer.error);
  return answer.offer;
}
function pageOf(link: string): PageOffer {
  const read = unpackOffer(fromHash(link));
  if (!read.ok) throw new Error(read.error);
  return read.offer;
}
/** The code that a buyer gets on the buyer page. */
function codeOf(link: string, name: string, more: Partial<BuyerChoice> = {}): string {
  const made = encodeCode(pageOf(link), { d: 0, texts: [name], ...more });
  if (!made.ok) throw new Error(made.error);
  return made.code;
}

test('an offer survives a restart, and its codes give the settings that make the piece', async () => {
  const first = start();
  const saved = await save(first.calls, offer(KEYCHAIN));
  const { calls } = start(first.dir);
  expect(await calls.state()).toMatchObject({ offers: [saved] });

  const code = codeOf(saved.link, 'Zoë', { font: 2, colors: [2, 1], size: 1, checks: [true] });
  const read = await calls.decode(`Thanks! ${code}.`);
  expect(read).toMatchObject({ ok: true, none: false, truncated: false });
  const [row] = (read as { rows: ReadyRow[] }).rows;
  expect(row.params).toEqual({
    kind: 'keychain',
    font: 'pacifico',
    base_color: '#d4a63a',
    text_color: '#111111',
    kc_width: 80,
    text: 'Zoë',
    border: true,
    style: 'outline',
    raise: 1.2,
  });
  expect(row.summary.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Name: Zoë',
    'Font: Friendly script',
    'Base color: Gold',
    'Text color: Black',
    'Size: 80 mm (3.15 in)',
    'Raised border: Yes',
  ]);

  await save(calls, { ...offer(KEYCHAIN), title: 'Second' });
  expect(await calls.state()).toMatchObject({ offers: [{ title: 'Second' }, { title: 'Name gifts' }] });
  expect(await calls.remove(saved.id)).toEqual({ ok: true, removed: 1 });
  expect(await calls.decode(code)).toMatchObject({
    rows: [
      {
        ok: false,
        error:
          "This code is for a personalized offer that isn't saved on this PC. Make the file on the computer where you made the offer.",
      },
    ],
  });
});

test('a finished print file is still known after a restart, until the seller deletes it', async () => {
  const first = start();
  const { link } = await save(first.calls, offer(KEYCHAIN));
  const code = codeOf(link, 'Zoë');
  const blend = join(first.dir, 'a.blend');
  writeFileSync(blend, '');
  const doubt = 'Its letters are only 3.5 mm high.';
  const files = { dir: first.dir, blend, glb: '', stl: null, preview: null, doubt };
  await first.calls.made(code, files);
  await first.calls.made(codeOf(link, 'Ava'), { ...files, blend: '/elsewhere/a.blend' });
  const { calls } = start(first.dir);
  const made = async (one: string) => {
    const read = await calls.decode(one);
    return read.ok && read.rows.map((row) => row.made?.blend);
  };
  expect(await made(`${code} ${codeOf(link, 'Ava')}`)).toEqual([blend, undefined]);
  // My shop prints it without making it again.
  expect(await calls.files([code])).toMatchObject({ files: [{ doubt }] });
  // The piece was split onto plates, and their files were deleted.
  await calls.made(code, { ...files, plates: [{ stl: join(first.dir, 'plate_1.stl'), threemf: null }] });
  expect(await calls.files([code])).not.toHaveProperty('files.0.plates');
  // The piece was changed in the 3D Workshop, and the new version is printed. It isn't used for another name.
  const changed = ['blend', 'glb', 'stl'].map((ending) => join(first.dir, `model_v2.${ending}`));
  for (const file of changed) writeFileSync(file, '');
  expect(await made(`${code} ${codeOf(link, 'Zoé')}`)).toEqual([changed[0], undefined]);
  expect(await calls.files([code, 'other'])).toMatchObject({ files: [{ stl: changed[2] }, null] });
  for (const file of changed) rmSync(file);
  rmSync(blend);
  expect(await made(code)).toEqual([undefined]);
});

const ring = design('maker:ring_maker:ring');
const color = { label: '', role: 'base' as const, opts: [0] };
const text = { label: '', max: 10, req: true };
test.each<[string, DesignDraft | null, string]>([
  ['no design', null, 'Add at least one design.'],
  ['a maker that no longer exists', design('maker:gone:ring'), "Design 1 isn't available in this version."],
  [
    'a choice that the variant has fixed',
    design('maker:name_sign:sign', {
      selects: [{ field: 'kind', label: '', values: ['sign', 'keychain'], labels: [] }],
    }),
    '"Name sign": "Make a" is used twice.',
  ],
  [
    'two choices for one setting',
    design('maker:name_sign:sign', {
      texts: [
        { field: 'text', ...text },
        { field: 'text', ...text },
      ],
    }),
    '"Name sign": "Text" is used twice.',
  ],
  [
    'only colors that are not in the palette',
    design('maker:name_sign:sign', { colors: [{ field: 'base_color', ...color, opts: [9, -1, 0.5] }] }),
    '"Name sign": pick the colors buyers may choose for "Base color".',
  ],
  [
    'a text box that allows too many letters',
    { ...ring, texts: [{ field: 'signet_text', ...text, max: 4 }] },
    '"Ring": "Initials on the plate" can allow 1 to 3 characters.',
  ],
  [
    'a size out of range',
    design('maker:name_sign:keychain', { size: { field: 'kc_width', values: [60, 500], labels: [] } }),
    '"Keychain length" must be between 35 and 120.',
  ],
  ['an invalid fixed value', { ...ring, fixed: { stone: 'cheese' } }, '"Stone" needs one of its choices.'],
])('an offer with %s is rejected with a message', async (_what, one, error) => {
  const { calls } = start();
  expect(await calls.save(offer(...(one ? [one] : [])))).toEqual({ ok: false, error });
  expect(await calls.state()).toMatchObject({ offers: [] });
});

test('a size typed with a comma keeps its half millimeter', async () => {
  const size = { field: 'kc_width', values: ['60,5' as unknown as number, 80], labels: [] };
  const saved = await save(start().calls, offer(design('maker:name_sign:keychain', { size })));
  expect(saved.designs[0]!.size?.values).toEqual([60.5, 80]);
});

test('the link contains the fixed colors of the piece', async () => {
  const { calls } = start();
  const sign = design('maker:name_sign:sign', { fixed: { text_color: '#FF0000' } });
  const topper = design('maker:name_sign:cake_topper', { fixed: { text_color: '#d4a63a' } });
  const page = pageOf((await save(calls, offer(sign, topper))).link);
  expect(page.palette.at(-1)).toEqual({ hex: '#ff0000', name: '' });
  expect(colorsOf(page, defaultChoice(page, 0))).toEqual({ base: '#1d4ed8', text: '#ff0000' });
  // A cake topper has only one color, although the name maker also has a base color.
  expect(colorsOf(page, defaultChoice(page, 1))).toEqual({ text: '#d4a63a' });
});

test('one missing design leaves the others usable, and unreadable offers and damaged files are kept', async () => {
  const { calls, file, dir } = start();
  const { link } = await save(calls, offer(KEYCHAIN, KEYCHAIN));
  const inFile = () => (JSON.parse(readFileSync(file, 'utf8')) as { offers: SavedOffer[] }).offers;
  const [saved] = inFile();
  const [one, two] = saved.designs;
  const lost = '"Name keychain" isn\'t available in this version of Pelmora.';
  const partly = { ...saved, designs: [{ ...one, source: 'maker:gone:x' }, two] };
  const later = { v: 2, id: 'aaaaaaaaaaaa', pieces: [] };
  const damaged = {
    ...saved,
    id: 'bbbbbbbbbbbb',
    designs: [{ ...one, size: { ...one.size, values: null } }],
  };
  // Earlier versions didn't save the defaults.
  const { style: _style, raise: _raise, ...changed } = two.fixed;
  const old = { ...partly, designs: [partly.designs[0], { ...two, fixed: changed }] };
  writeFileSync(file, JSON.stringify({ v: 1, offers: [old, later, damaged], blocked: [] }));
  expect(await calls.state()).toMatchObject({ offers: [{ link, lost: [lost] }] });
  expect(inFile()).toEqual([later, damaged, partly]);
  expect(await calls.decode(`${codeOf(link, 'Ava')} ${codeOf(link, 'Ben', { d: 1 })}`)).toMatchObject({
    rows: [
      { ok: false, error: lost },
      { ok: true, texts: ['Ben'] },
    ],
  });

  writeFileSync(file, '{"v": 1, "offers": [half');
  await save(calls, offer(KEYCHAIN));
  const kept = readdirSync(dir).find((name) => name.includes('damaged'))!;
  expect(readFileSync(join(dir, kept), 'utf8')).toContain('[half');
});

test('a phone reads the QR picture even if it is printed small, and a link that is too long for one gives an error', async () => {
  const target = join(tempDir(), 'qr.png');
  const { calls, asked } = start(tempDir(), target);
  const scan = async (png: Uint8Array, width: number) => {
    const { data } = await sharp(png)
      .resize(width, width, { kernel: width > 1200 ? 'nearest' : undefined })
      .ensureAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true });
    return jsQR(new Uint8ClampedArray(data), width, width)?.data;
  };
  const mugs = { ...offer(KEYCHAIN, KEYCHAIN), title: 'Café & Co. / Mugs' };
  const { id, link } = await save(calls, mugs);
  const shown = await calls.qr(id);
  if (!shown.ok) throw new Error(shown.error);
  const onScreen = Buffer.from(shown.png.split(',')[1], 'base64');
  const modules = (await sharp(onScreen).metadata()).width;
  expect(await scan(onScreen, modules * 20)).toBe(link);
  expect(await calls.saveqr(id)).toEqual({ ok: true, path: target });
  expect(asked).toEqual([join('/desk', 'Cafe  Co  Mugs QR.png')]);
  expect(await scan(readFileSync(target), 1200)).toBe(link);
  // 30 mm at 300 dpi.
  expect(await scan(readFileSync(target), 354)).toBe(link);

  const long = { ...KEYCHAIN, name: 'N'.repeat(40), checks: [{ field: 'border', label: 'B'.repeat(30) }] };
  const many = await save(calls, offer(...Array.from({ length: 16 }, () => long)));
  expect(await calls.qr(many.id)).toMatchObject({ ok: false, tooBig: true, error: expect.any(String) });
});
