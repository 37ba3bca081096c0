import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { inDir } from '../../../base/back/in_dir.js';
import { openPage } from '../../../base/fixtures/page.js';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { wordsIn } from '../../../base/core/task_name.js';
import { shapeFor, shapeLike } from '../../core/pictures.js';
import { PROV } from '../../core/providers.js';
import { FakeOutside, type Reply } from '../../fixtures/outside.js';
import { Providers } from '../ask.js';
import type { AiContext } from '../context.js';
import { answerImages } from './images.js';

const PRICE = { openai: PROV.openai.draws!.price, gemini: PROV.gemini.draws!.price };
const PNG = Buffer.from('a picture').toString('base64');
const OPENAI = { body: { data: [{ b64_json: PNG }], output_format: 'png' } };
const google = (parts: object[], finishReason = 'STOP') => ({
  body: { candidates: [{ content: { parts }, finishReason }] },
});
const inline = { inlineData: { mimeType: 'image/jpeg', data: PNG } };
const reference = (name: string, mime = 'image/png') => ({ name, mime, data: PNG });

let home: string;
const pictures = () => join(home, 'Pelmora', 'Pictures');
beforeEach(() => (home = mkdtempSync(join(tmpdir(), 'pictures-'))));
afterEach(() => rmSync(home, { recursive: true, force: true }));

function office(reply: Reply, saveTo: string | null = null, onSent = () => {}) {
  const outside = new FakeOutside(() => (onSent(), reply));
  const page = openPage();
  const offered: string[] = [];
  const ctx = {
    handle: page.handle,
    key: () => 'sk-secret',
    log: () => {},
    app: { path: (name: string) => (name === 'documents' ? home : '/desk') },
    inPictures: (path: unknown) => inDir(pictures(), path),
    dialogs: { saveFile: async ({ path }: { path: string }) => (offered.push(path), saveTo) },
  };
  answerImages(ctx as unknown as AiContext, new Providers(outside));
  const call = async (channel: string, ...args: unknown[]) =>
    (await page.call(channel, ...args)) as { ok: boolean; error?: string };
  const make = (request: object) =>
    call('img:generate', { provider: 'openai', prompt: 'A logo', task: 'A logo', ...request });
  return { outside, call, make, offered };
}

it.each([
  ['A flyer for Sunday', 'portrait'],
  ['Website header, 3:2', 'landscape'],
  ['A banner and a poster', 'portrait'],
  ['A logo with a story-like feel', 'portrait'],
  ['Posters in history books', 'square'],
  ['A wide picture of a tall cake', 'landscape'],
  ['A tall photo of our wide range of pies', 'portrait'],
  ['Une bannière pour ma boutique', 'landscape'],
  ['Ein Bild im Hochformat', 'portrait'],
  ['Cartaz A4 para a porta', 'portrait'],
  ['Cartel horizontal para la puerta', 'landscape'],
  ['A banner for portrait sessions', 'landscape'],
  ['Make it a wide banner\n\n(Change the attached picture. It was made for: A flyer)', 'landscape'],
])('finds the shape in the text: %s', (prompt, shape) => expect(shapeFor(prompt)).toBe(shape));

it.each<[string, number, string]>([
  ['Brighten this photo for our listing', 1.5, 'landscape'],
  ['Take the bins out\n\n(Change the attached picture. It was made for: Brighten this)', 0.75, 'portrait'],
  ['A story with this photo', 1.5, 'portrait'],
  ['An Instagram post with this photo', 1.5, 'square'],
  ['An Instagram post with this wide photo', 1.5, 'square'],
  ['Turn my tall photo into a banner', 0.75, 'landscape'],
])('a photo keeps its shape, unless the text names another one: %s', (task, width, shape) =>
  expect(shapeLike({ width, height: 1 }, task, 'Add a logo only when asked')).toBe(shape),
);

describe('making a picture', () => {
  it('asks OpenAI for the shape, and names the picture after the task without replacing another file', async () => {
    const { make, outside } = office(OPENAI);
    const request = { prompt: 'A flyer', task: 'Flyer: Summer SALE at the old mill, this Sunday!' };
    expect(await make(request)).toMatchObject({
      ok: true,
      cost: PRICE.openai.portrait,
      shape: 'portrait',
      model: 'gpt-image-2',
      images: [{ mime: 'image/png', data: PNG }],
    });
    await make(request);
    expect(outside.requests[0]).toMatchObject({
      url: 'https://api.openai.com/v1/images/generations',
      body: { size: '1024x1536', quality: 'medium', n: 1 },
    });
    const made = readdirSync(pictures());
    expect(made).toHaveLength(2);
    for (const name of made) {
      expect(name).toMatch(/^\d{4}-\d\d-\d\d \d{4} flyer-summer-sale-at-the-old \w{5}\.png$/);
      expect(readFileSync(join(pictures(), name), 'utf8')).toBe('a picture');
    }
  });

  it('sends at most eight reference pictures, as a form', async () => {
    const { make, outside } = office(OPENAI);
    const attachments = [
      { name: 'notes.txt', mime: 'text/plain', data: '' },
      ...Array.from({ length: 9 }, (_, i) => reference(`${i}.jpg`, 'image/jpeg')),
    ];
    expect(await make({ attachments })).toMatchObject({ ok: true });
    expect(outside.requests[0].url).toBe('https://api.openai.com/v1/images/edits');
    const form = await new Response(outside.requests[0].raw as BodyInit, {
      headers: { 'content-type': outside.requests[0].headers['content-type'] },
    }).formData();
    expect(form.get('size')).toBe('1024x1024');
    expect(form.getAll('image[]').map((file) => (file as File).name)).toEqual(
      Array.from({ length: 8 }, (_, i) => `ref${i}.jpg`),
    );
  });

  it('numbers the pictures of a Gemini answer, and returns its note without the drafts', async () => {
    const drafts = [
      { text: 'Hm.', thought: true },
      { ...inline, thought: true },
    ];
    const { make } = office(google([...drafts, { text: 'Two ideas.' }, inline, inline]));
    expect(await make({ provider: 'gemini', task: '!?' })).toMatchObject({
      ok: true,
      note: 'Two ideas.',
      cost: PRICE.gemini.square,
    });
    expect(readdirSync(pictures()).map(wordsIn).sort()).toEqual(['picture-2.jpg', 'picture.jpg']);
  });

  it.each<[string, object, Reply, string, number]>([
    ['another provider', { provider: 'grok' }, {}, 'The Image Creator works with ChatGPT', 0],
    [
      'an odd reference',
      { attachments: [reference('a.gif', 'image/gif')] },
      {},
      '"a.gif" can\'t be used as a reference.',
      0,
    ],
    ['no billing at Google', { provider: 'gemini' }, { status: 429 }, 'turned on in Google AI Studio', 1],
    [
      'a blocked picture',
      { provider: 'gemini' },
      google([], 'IMAGE_SAFETY'),
      "blocked by Google's content rules",
      1,
    ],
    [
      'only words from Google',
      { provider: 'gemini' },
      google([{ text: 'Which colour?' }]),
      "didn't send a picture back: Which colour?",
      1,
    ],
    [
      "a refusal in OpenAI's own words",
      {},
      { status: 400, body: { error: { message: 'Your request was rejected by our safety system.' } } },
      'ChatGPT declined this request',
      1,
    ],
    ['an empty answer', {}, { body: {} }, "OpenAI didn't send a picture back.", 1],
    [
      'an edit without a connection',
      { attachments: [reference('a.png')] },
      { lost: 'request' },
      "Couldn't reach the AI provider.",
      4,
    ],
  ])('explains %s', async (_name, request, reply, sentence, sent) => {
    const { make, outside } = office(reply);
    expect(await make(request)).toMatchObject({ ok: false, error: expect.stringContaining(sentence) });
    expect(outside.requests).toHaveLength(sent);
  });

  it.each([{}, { attachments: [reference('a.png')] }, { provider: 'gemini' }])(
    'requests a picture only once, and reports its price if it is lost or stopped: %j',
    async (request) => {
      const cost = PRICE[request.provider ? 'gemini' : 'openai'].square;
      for (const reply of [{ lost: 'answer' }, { status: 504 }, { body: '{"data":[{' }] as Reply[]) {
        const lost = office(reply);
        expect(await lost.make(request)).toMatchObject({
          stopped: false,
          cost,
          error: expect.stringContaining('its price is counted'),
        });
        expect(lost.outside.requests).toHaveLength(1);
      }
      const slow = office({ after: 60_000 }, null, () => void slow.call('img:stop', 'slow'));
      expect(await slow.make({ ...request, jobId: 'slow' })).toMatchObject({ stopped: true, cost });
    },
  );

  it('requests no picture that it could not save, and reports the price if the folder disappears meanwhile', async () => {
    const block = () => {
      rmSync(join(home, 'Pelmora'), { recursive: true, force: true });
      writeFileSync(join(home, 'Pelmora'), 'a file where the folder should be');
    };
    const error = expect.stringContaining('Pictures is missing or can');
    const late = office(OPENAI, null, block);
    expect(await late.make({})).toMatchObject({ ok: false, cost: PRICE.openai.square, error });
    const { make, outside } = office(OPENAI);
    expect(await make({})).toEqual({ ok: false, stopped: false, error });
    expect(outside.requests).toEqual([]);
  });
});

describe('saved pictures', () => {
  const NAME = '2026-12-21 1805 red-mug.png';
  beforeEach(() => {
    mkdirSync(pictures(), { recursive: true });
    writeFileSync(join(pictures(), NAME), 'a picture');
    writeFileSync(join(pictures(), 'x.gif'), '');
    writeFileSync(join(home, 'secret.png'), 'private');
    symlinkSync(join(home, 'secret.png'), join(pictures(), 'link.png'));
  });

  it('opens only pictures that are really in the folder', async () => {
    const { call } = office({});
    expect(await call('img:load', join(pictures(), NAME))).toEqual({
      ok: true,
      mime: 'image/png',
      data: PNG,
      name: NAME,
    });
    for (const name of ['x.gif', 'link.png', '../../secret.png', 'gone.png'])
      expect(await call('img:load', join(pictures(), name))).toMatchObject({
        error: expect.stringContaining('That picture is no longer in Documents'),
      });
  });

  it('saves a copy under a name without the date, or says why it could not', async () => {
    const copy = join(home, 'copy.png');
    const { call, offered } = office({}, copy);
    expect(await call('img:save', join(pictures(), NAME))).toEqual({ ok: true, path: copy });
    expect(offered).toEqual([join('/desk', 'red-mug.png')]);
    expect(await office({}).call('img:save', join(pictures(), NAME))).toEqual({ ok: false });
    expect(await office({}, join(home, 'no', 'folder.png')).call('img:save', join(pictures(), NAME))).toEqual(
      {
        ok: false,
        error: expect.stringContaining('That folder is missing'),
      },
    );
  });
});
