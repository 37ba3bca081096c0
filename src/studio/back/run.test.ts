import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import jsQR from 'jsqr';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { EngineDied } from '../../engine/back/bridge.js';
import { running } from '../../threed/back/api.js';
import { made, studio } from '../fixtures/studio.js';

const WIFI = {
  recipe: 'qr_plaque',
  params: { qr_kind: 'wifi', ssid: 'Moon; Mint', password: 'pa"ss', width: '900' },
};
const picture = async (width = 40, height = 30) => ({
  name: 'logo.png',
  mime: 'image/png',
  data: (
    await sharp({ create: { width, height, channels: 3, background: '#a33' } })
      .png()
      .toBuffer()
  ).toString('base64'),
});
/** Creates a promise (`passed`) that resolves when `open` is called. */
function gate() {
  let open = () => {};
  const passed = new Promise<void>((done) => (open = done));
  return { passed, open: () => open() };
}

it('a Wi-Fi login becomes a QR code that phones can read, and its password reaches neither the engine nor the log', async () => {
  const detail = "Traceback (most recent call last):\nKeyError: 'pa\"ss'";
  const { run, asked, log } = await studio(() => ({
    ok: false,
    fault: true,
    error: 'KeyError: pa"ss',
    detail,
  }));
  expect(await run(WIFI)).toMatchObject({
    ok: false,
    error: 'Something went wrong while making that. Try different settings.',
  });
  const { qr, ...params } = asked[0]!.params as { qr: { size: number; bits: string } };
  expect(params).toMatchObject({
    width: 200,
    password: '',
    style: 'stand',
    paper: expect.stringMatching(/^(A4|Letter)$/),
  });
  expect(log.join()).toContain('KeyError');
  expect(JSON.stringify([params, log])).not.toContain('ss"');
  expect(log.join()).not.toContain('pa"ss');

  const [side, quiet, zoom] = [(qr.size + 8) * 4, 4, 4];
  const pixels = Uint8ClampedArray.from({ length: side * side * 4 }, (_, i) => {
    const [x, y] = [(i >> 2) % side, Math.floor((i >> 2) / side)].map((at) => Math.floor(at / zoom) - quiet);
    const dark = x! >= 0 && y! >= 0 && x! < qr.size && qr.bits[y! * qr.size + x!] === '1';
    return dark && i % 4 < 3 ? 0 : 255;
  });
  expect(jsQR(pixels, side, side)?.data).toBe('WIFI:T:WPA;S:Moon\\; Mint;P:pa\\"ss;;');
});

it.each([
  [{ qr_kind: 'wifi' }, 'Type the Wi-Fi name.'],
  [{ qr_kind: 'wifi', ssid: 'a' }, 'Type the Wi-Fi password, or pick No password.'],
  [{ qr_kind: 'text', qr_text: ' ' }, 'Type the text for the code.'],
  [{ url: 'my shop.com' }, "That link doesn't look right"],
  [{ url: 'shop' }, "That link doesn't look right"],
  [{ url: `a.com/${'é'.repeat(290)}`, qr_kind: 'url' }, null],
  [{ qr_kind: 'wifi', ssid: 'a', wifi_security: 'nopass' }, null],
  [{ url: '//mybakery.com/menu' }, null],
])('a QR code is made, or refused with a reason: %j', async (params, refusal) => {
  const { run, folders } = await studio();
  const answer = await run({ recipe: 'qr_plaque', params });
  expect(answer.ok ? null : answer.error).toEqual(refusal && expect.stringContaining(refusal));
  expect(folders()).toHaveLength(refusal ? 0 : 1);
});

it('a result lists each file of its own folder once, and includes a PDF of the printed page', async () => {
  const { run, models } = await studio(({ out }) => {
    const outside = made(models, 'secret.txt');
    symlinkSync(models, join(out, 'way-out'));
    return {
      ok: true,
      title: 'Guide',
      summary: ' Two\r\nlines ',
      files: [
        { path: made(out, 'a.JPEG'), label: 'x'.repeat(99) },
        { path: join(out, 'a.JPEG') },
        { path: made(out, 'run.exe'), type: 'exe' },
        { path: outside },
        { path: join(out, 'way-out/secret.txt') },
        { path: out },
        { path: join(out, 'missing.png') },
      ],
      preview: made(out, 'preview.png'),
      pdf_from_html: made(out, 'guide.html'),
      pdf_path: join(out, 'guide.pdf'),
    };
  });
  const answer = await run({ recipe: 'text_title', title: 'My Title' });
  expect(answer).toMatchObject({
    ok: true,
    kind: 'files',
    title: 'Guide',
    summary: 'Two\nlines',
    model: null,
  });
  if (!answer.ok) return;
  expect(answer.files.map(({ type, label }) => [type, label.length])).toEqual([
    ['jpg', 80],
    ['file', 7],
    ['pdf', 20],
  ]);
  expect(readFileSync(answer.files[2]!.path, 'utf8')).toBe('%PDF');
  expect(Buffer.from(answer.preview!, 'base64').toString()).toBe('preview.png');
  expect(answer.dir).toContain('my-title');
});

it.each([
  [{ ok: true }, 'Nothing was made. Try different settings.'],
  [{ ok: true, kind: 'model', model: {} }, "The model files weren't saved. Try again."],
  [{ ok: false, error: 'Debug\nThat text is too long.' }, 'That text is too long.'],
] as const)('nothing was made if a worker returns %j', async (reply, error) => {
  const { run, folders } = await studio(() => ({ ...reply }));
  expect(await run({ recipe: 'vase_lamp' })).toMatchObject({ ok: false, error });
  expect(folders()).toEqual([]);
});

it("a warning about the print is saved with the model, because orders don't show the maker's summary", async () => {
  const doubt = 'Its letters are only 3.5 mm high.';
  const { run } = await studio(({ out }) => ({
    ok: true,
    kind: 'model',
    model: { blend: made(out, 'model.blend'), glb: made(out, 'model.glb') },
    doubt,
  }));
  expect(await run({ recipe: 'name_sign' })).toMatchObject({ ok: true, model: { doubt } });
});

it('at most two jobs run at once, including those of agents, and Stop ends the engine and its progress messages', async () => {
  const door = gate();
  const { run, call, killed, said, folders } = await studio(async ({ out }, say) => {
    say('Working');
    await door.passed;
    say('Late');
    return { ok: true, files: [{ path: made(out, 'a.stl') }] };
  });
  const first = run({ recipe: 'vase_lamp', jobId: 'job-1' });
  expect(await run({ recipe: 'vase_lamp', jobId: 'job-1' })).toEqual({
    ok: false,
    error: 'That job is already running.',
  });
  running.set('agent', { stop() {}, cost: () => 0 });
  expect(await run({ recipe: 'image_svg' })).toMatchObject({ error: expect.stringContaining('Two 3D jobs') });
  running.end('agent');
  const second = run({ recipe: 'vase_lamp', jobId: '!' });
  await expect.poll(() => said.filter(({ text }) => text === 'Working')).toHaveLength(2);
  // Two runs of the same maker in the same minute get separate folders.
  expect(new Set(folders()).size).toBe(2);

  expect(await call('stop', 'nobody')).toBe(false);
  expect(await call('stop', 'job-1')).toBe(true);
  expect(await first).toMatchObject({ ok: false, stopped: true, error: 'Stopped.' });
  expect(killed()).toBeGreaterThan(0);
  door.open();
  await second;
  expect(said.filter(({ jobId, text }) => jobId === 'job-1' && text === 'Late')).toEqual([]);
  expect(running.full).toBe(false);
});

it('Stop also ends a run whose logo is still being prepared for the engine', async () => {
  const { run, call, models, folders } = await studio();
  const light =
    '<linearGradient id="a"><stop stop-color="#fff"/><stop offset="1" stop-color="#999"/></linearGradient>';
  const drawing = `<svg viewBox="0 0 9 9">${light}<path fill="url(#a)" d="M0 0h9v9H0z"/><path d="M3 3h3v3H3z"/></svg>`;
  const photo = await sharp(Buffer.from(drawing)).resize(2000).png().toBuffer();
  const image = { name: 'a.png', mime: 'image/png', data: photo.toString('base64') };
  const job = run({ recipe: 'logo_maker', jobId: 'job-1', image });
  const isBegun = () => folders().some((name) => existsSync(join(models, name, 'input.even.png')));
  await expect.poll(isBegun, { interval: 5 }).toBe(true);
  await call('stop', 'job-1');
  expect(await job).toMatchObject({ ok: false, stopped: true });
});

it('checks the content of a picture, and saves a valid one with the result', async () => {
  const { run, models, asked, folders } = await studio();
  const good = await picture();
  const huge = Buffer.from(good.data, 'base64');
  huge.writeUInt32BE(50_000, 16);
  const svg = Buffer.from('<svg width="5" height="5" fill="var(--a, red)"></svg>').toString('base64');
  const send = async (recipe: string, image?: object, imagePath?: string) => {
    const answer = await run({ recipe, image: image as never, imagePath });
    return answer.ok ? 'ok' : answer.error;
  };
  expect(await send('lithophane')).toBe('Pick a picture first.');
  expect(await send('lithophane', { ...good, data: huge.toString('base64') })).toContain(
    '50,000 × 30 pixels',
  );
  expect(await send('lithophane', { mime: 'image/svg+xml', data: svg })).toBe('Use a PNG or JPG picture.');
  expect(await send('lithophane', { mime: 'image/png', data: svg })).toBe(
    "That file isn't a PNG or JPG picture.",
  );
  expect(await send('lithophane', undefined, '/etc/passwd.png')).toContain('no longer there');
  expect(folders()).toEqual([]);
  expect(await send('stencil', { mime: 'image/svg+xml', data: svg })).toBe('ok');
  expect(asked.at(-1)!.params.image).toMatch(/input\.svg$/);
  expect(readFileSync(asked.at(-1)!.params.image as string, 'utf8')).toContain('fill=" red"');
  expect((await run({ recipe: 'stencil', params: { source: 'text', text: 'HOME' } })).ok).toBe(true);
  expect(asked.at(-1)!.params.color_chosen).toBe(false);
  for (const [key, value] of [
    ['color', '#ff0000'],
    ['as_sold', true],
  ] as const) {
    await run({ recipe: 'stencil', params: { source: 'text', text: 'HOME', [key]: value } });
    expect(asked.at(-1)!.params.color_chosen).toBe(true);
  }
  expect(await send('packaging')).toBe('ok');
  expect(asked.at(-1)!.params).not.toHaveProperty('image');

  // Makes it again from the picture of an earlier job, whose name has the wrong extension.
  writeFileSync(join(models, 'old.jpg'), Buffer.from(good.data, 'base64'));
  const again = await run({ recipe: 'lithophane', imagePath: join(models, 'old.jpg') });
  expect(again.ok && readFileSync(again.input!).equals(Buffer.from(good.data, 'base64'))).toBe(true);

  const photo = await sharp(Buffer.from(good.data, 'base64')).jpeg().toBuffer();
  const endless = { name: 'a.jpg', mime: 'image/jpeg', data: photo.subarray(0, -2).toString('base64') };
  const ended = await run({ recipe: 'lithophane', image: endless });
  expect(ended.ok && readFileSync(ended.input!).equals(photo)).toBe(true);
});

it("passes the owner's models to the engine", async () => {
  const { run, models, asked } = await studio();
  const dir = join(models, '2026-05-01 1200 cute-dragon');
  mkdirSync(dir);
  const [blend, stl] = [made(dir, 'model.blend'), made(dir, 'model.stl')];
  expect(await run({ recipe: 'ar_files', model: stl })).toMatchObject({
    error: expect.stringContaining('Pick one of your 3D models first.'),
  });
  expect(await run({ recipe: 'ar_files', model: blend })).toMatchObject({ ok: true });
  expect(asked.at(-1)).toMatchObject({ open: blend, params: { model_name: 'cute-dragon' } });
  await run({ recipe: 'ar_files', model: blend, modelName: 'A vase that prints well. ' });
  expect(asked.at(-1)!.params.model_name).toBe('A vase that prints well');

  const hex = '#0f766e';
  const pieces = [0, 50, NaN].map((count) => ({ stl, hex, name: 'A\nB', count }));
  await run({ recipe: 'batch_plate', models: pieces });
  expect(asked.at(-1)!.params.models).toMatchObject([1, 50, 1].map((count) => ({ hex, name: 'A B', count })));
  // Too many pieces are refused, not left out.
  for (const many of [[{ ...pieces[0]!, count: 51 }], Array.from({ length: 41 }, () => pieces[0]!)])
    expect(await run({ recipe: 'batch_plate', models: many })).toMatchObject({
      error: expect.stringContaining('too much for one go'),
    });
  const colored = made(dir, 'model.obj');
  await run({ recipe: 'batch_plate', models: [pieces[0]!] });
  expect(asked.at(-1)!.params.models).toMatchObject([{ stl, colored }]);
  expect(readFileSync(join(asked.at(-1)!.out, 'pieces.txt'), 'utf8')).toBe(`${basename(dir)}/model.stl\n`);
  expect(await run({ recipe: 'batch_plate', models: [{ ...pieces[0]!, stl: '/gone.stl' }] })).toMatchObject({
    error: 'One of the models you picked was moved or deleted. Pick them again.',
  });
});

it('a typed place becomes a few elevation tiles', async () => {
  const { run, asked, services, folders } = await studio();
  const answer = await run({ recipe: 'terrain', params: { place: 'Mount Rainier', area_km: 60 } });
  expect(answer).toMatchObject({ ok: true, summary: expect.stringContaining('OpenStreetMap contributors') });
  const { tiles, zoom, place_label } = asked[0]!.params as {
    tiles: { path: string; x: number; y: number }[];
    zoom: number;
    place_label: string;
  };
  expect(place_label).toBe('Mount Rainier, Pierce County, Washington');
  expect(tiles.length).toBeGreaterThan(3);
  expect(tiles.length).toBeLessThanOrEqual(16);
  expect(tiles).toEqual(tiles.toSorted((a, b) => a.y - b.y || a.x - b.x));
  expect(tiles.every(({ path, x, y }) => path.endsWith(`${zoom}_${x}_${y}.png`) && existsSync(path))).toBe(
    true,
  );

  const before = services.requests.length;
  const place = async (name: string) => {
    const made = await run({ recipe: 'terrain', params: { place: name } });
    return made.ok ? 'ok' : made.error;
  };
  for (const [typed, label] of [
    ['36.10, -112.11', '36.1000, -112.1100'],
    ['48, 11', '48.0000, 11.0000'],
    ['48,137 11,575', '48.1370, 11.5750'],
    ['48,137, 11,575', '48.1370, 11.5750'],
    ['48,137; -11,575', '48.1370, -11.5750'],
  ] as const) {
    expect(await place(typed)).toBe('ok');
    expect(asked.at(-1)!.params.place_label).toBe(label);
  }
  expect(services.requests.slice(before).some(({ path }) => path.startsWith('/search'))).toBe(false);
  expect(await place('95 10')).toContain('off the map');
  expect(await place('Nowhere')).toMatch(/^Couldn't find "Nowhere"/);
  expect(await place('')).toContain('Type a place');
  const kept = folders().length;
  services.always('maps', { status: 200, body: '<html>Sorry</html>' });
  expect(await place('36.1 -112.1')).toContain("Couldn't download the map heights");
  expect(await place('Maple Falls')).toContain("Couldn't look up the place");
  expect(folders()).toHaveLength(kept);
});

it('an AI is asked for a plan at most twice, both answers are counted, and the plan is kept if the engine crashes', async () => {
  let deaths = 0;
  const { run, asked, services, keys, folders } = await studio(async ({ out }) => {
    if (deaths-- > 0) throw new EngineDied('SIGSEGV');
    return { ok: true, files: [{ path: made(out, 'a.svg') }] };
  });
  const rates = { in: 3, out: 15 };
  const request = { recipe: 'remodel', provider: 'anthropic', aiModel: 'm', rates, image: await picture() };
  const prose = (text: string) => ({
    body: {
      content: [{ type: 'text', text }],
      stop_reason: 'end_turn',
      usage: { input_tokens: 1e6, output_tokens: 1e6 },
    },
  });
  services.next('anthropic', prose('What a lovely kitchen!'));
  const good = await run(request);
  expect(good).toMatchObject({ ok: true });
  expect(good.cost).toBeGreaterThan(18);
  expect(asked[0]!.params.plan).toMatchObject({ room: { type: 'kitchen' }, walls: { accent_wall: 'west' } });
  expect(JSON.stringify(services.requests.at(-1)!.body)).toContain('Return ONLY the JSON');

  services.next('anthropic', prose('No.'), prose('Still no.'));
  expect(await run(request)).toMatchObject({
    error: "Your AI's answer couldn't be read. Try again, or pick a different AI model in Settings.",
    cost: 36,
    inTok: 2e6,
  });
  expect(await run({ ...request, provider: 'deepseek' })).toMatchObject({
    error: expect.stringContaining('needs an AI that can look at pictures: Claude, ChatGPT'),
    cost: 0,
  });
  keys.anthropic = '';
  expect(await run(request)).toMatchObject({
    needKey: 'anthropic',
    error: 'Add your Claude key in Settings first.',
  });
  expect(folders()).toHaveLength(1);

  keys.anthropic = 'sk';
  deaths = 2;
  expect(await run(request)).toMatchObject({ ok: false, error: expect.stringContaining('second try') });
  services.requests.length = 0;
  expect(await run(request)).toMatchObject({ ok: true, cost: 0 });
  expect(services.requests).toEqual([]);
  expect(await run(request)).toMatchObject({ ok: true, cost: expect.not.closeTo(0) });
});

it('Image to 3D counts its credits, even if the owner stops it', async () => {
  const { run, call, asked, keys, said } = await studio();
  const request = { recipe: 'mascot', image: await picture() };
  expect(await run(request)).toMatchObject({ ok: true, credits: 30, cost: 0.6 });
  expect(existsSync(asked[0]!.params.mesh as string)).toBe(true);

  process.env.PLM_MESHY_POLL = '300';
  const stopped = run({ ...request, jobId: 'stop-me' });
  await expect
    .poll(() => said.filter(({ jobId, text }) => jobId === 'stop-me' && text.includes('%')))
    .toHaveLength(1);
  await call('stop', 'stop-me');
  expect(await stopped).toMatchObject({ stopped: true, credits: 30, cost: 0.6, kept: true });
  // The model that was already paid for arrives without a new order.
  expect(await run(request)).toMatchObject({ ok: true, credits: 0, cost: 0 });
  expect(await run({ ...request, left: 0.01 })).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^There isn't enough budget left/),
  });
  keys.meshy = '';
  expect(await run(request)).toMatchObject({ ok: false, needKey: 'meshy' });
});

it('opens, shows and saves only files of the Models folder', async () => {
  const { call, models, shell, dialogs } = await studio();
  const dir = join(models, '2026-05-01 1200 logo-maker');
  mkdirSync(dir);
  const [stl, script, png] = ['model.stl', 'run.sh', 'preview.png'].map((name) => made(dir, name)) as [
    string,
    string,
    string,
  ];
  const gone = { ok: false, error: 'That file is no longer there.' };
  expect(await call('file', '/etc/hostname', 'open')).toEqual(gone);
  expect(await call('file', dir, 'open')).toEqual(gone);
  await call('file', stl, 'open');
  await call('file', script, 'open');
  expect(shell.openPath.mock.calls).toEqual([[stl]]);
  expect(shell.showInFolder.mock.calls).toEqual([[script]]);

  const copy = join(models, 'copy.stl');
  dialogs.saveFile.mockResolvedValueOnce(copy).mockResolvedValueOnce(null);
  expect(await call('file', stl, 'save')).toEqual({ ok: true, path: copy });
  expect(await call('file', png, 'save')).toEqual({ ok: false });
  expect(dialogs.saveFile.mock.calls.map(([{ path }]) => basename(String(path)))).toEqual([
    'logo-maker.stl',
    'logo-maker preview.png',
  ]);
  dialogs.saveFile.mockResolvedValueOnce(join(models, 'no/such/folder.stl'));
  expect(await call('file', stl, 'save')).toEqual({ ok: false, error: expect.stringContaining('folder') });

  expect(await call('picture', png)).toMatchObject({ ok: true, name: 'preview.png', mime: 'image/png' });
  writeFileSync(join(dir, 'big.jpg'), Buffer.alloc((40 << 20) + 1));
  expect(await call('picture', join(dir, 'big.jpg'))).toEqual({ ok: false });
  expect(await call('picture', stl)).toEqual({ ok: false });
});
