import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startServices, type Reply } from '../../../e2e/services/services.js';
import { openDataFolder } from '../../base/back/data_folder.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { windowsInstaller } from './installer.js';
import { openUpdates } from './updates.js';

const maker = generateKeyPairSync('ed25519');
const stranger = generateKeyPairSync('ed25519');
const INSTALLER = Buffer.from('the new Pelmora');
const digest = (bytes: Buffer) => createHash('sha512').update(bytes).digest('base64');
const SHA = digest(INSTALLER);

const entry = (version: string, sha512 = SHA, by = maker) => ({
  version,
  sha512,
  sig2: sign(null, Buffer.from(`plm-update2|${version}|${sha512}`), by.privateKey).toString('base64'),
});

async function setUp(
  pages: Record<string, unknown>,
  more: { packaged?: boolean; store?: boolean; key?: string; take?: () => Promise<void> } = {},
) {
  const services = await startServices();
  onTestFinished(() => services.close());
  const answers: Record<string, unknown> = {
    'latest.json': { version: '1.3.0', files: [{ url: 'Pelmora.exe', sha512: SHA }] },
    'signatures.json': [entry('1.3.0')],
    'Pelmora.exe': INSTALLER,
    ...pages,
  };
  services.always('maker', ({ path }): Reply => {
    const body = answers[path.slice('/updates/'.length)];
    return body === undefined ? { status: 404 } : { body };
  });

  const dir = tempDir();
  const events: unknown[] = [];
  const taken: string[] = [];
  const {
    packaged = true,
    store = false,
    key = String(maker.publicKey.export({ type: 'spki', format: 'pem' })),
  } = more;
  const updates = openUpdates({
    host: { version: '1.2.3', packaged, path: () => dir },
    data: openDataFolder(() => join(dir, 'data')),
    store,
    log: () => {},
    toWin: ({ channel }, ...data) => events.push([channel, ...data]),
    installer: () => ({
      take: more.take ?? (async (file) => void taken.push(readFileSync(file, 'utf8'))),
      restart: () => taken.push('restart'),
      startsAgain: () => false,
    }),
    site: `${services.url}/maker`,
    key,
    mac: false,
  });
  const asked = () => services.requests.map(({ path }) => path.slice('/updates/'.length));
  const refusals = () => {
    const file = join(dir, 'data', 'update_refusals.json');
    return existsSync(file) ? Object.keys(JSON.parse(readFileSync(file, 'utf8')) as object) : [];
  };
  return { updates, events, taken, answers, asked, refusals, dir };
}

test('a signed update is downloaded once, checked, and installed when the owner says so', async () => {
  const { updates, events, taken, asked } = await setUp({});
  expect(updates.install()).toEqual({ ok: false });
  expect(await Promise.all([updates.check(), updates.check()])).toEqual([
    { state: 'downloading', version: '1.3.0' },
    { state: 'downloading', version: '1.3.0' },
  ]);
  await expect.poll(() => events).toEqual([['update-ready', '1.3.0']]);
  expect(asked().filter((path) => path === 'Pelmora.exe')).toHaveLength(1);
  expect(await updates.check()).toEqual({ state: 'ready', version: '1.3.0' });
  expect(updates.install()).toEqual({ ok: true });
  expect(taken).toEqual(['the new Pelmora', 'restart']);
});

test.each([
  ['its signature is for another version', { 'signatures.json': [{ ...entry('1.2.9'), version: '1.3.0' }] }],
  ["it was signed with a stranger's key", { 'signatures.json': [entry('1.3.0', SHA, stranger)] }],
  ['it has no installer for this system', { 'latest.json': { version: '1.3.0', files: [] } }],
])('an update is refused for a day, and not downloaded, if %s', async (_case, pages) => {
  const { updates, taken, asked, refusals } = await setUp(pages);
  expect(await updates.check()).toMatchObject({
    state: 'error',
    error: expect.stringContaining('safety check'),
  });
  expect(refusals()).toHaveLength(1);
  const before = asked().length;
  expect(await updates.check()).toMatchObject({ error: expect.stringContaining('safety check') });
  expect(asked().slice(before)).toEqual(['latest.json']);
  expect(taken).toEqual([]);
});

test("a downloaded file that isn't the signed one is deleted, and not downloaded again that day", async () => {
  const { updates, events, taken, refusals, dir } = await setUp({
    'Pelmora.exe': Buffer.from('something else'),
  });
  expect(await updates.check()).toMatchObject({ state: 'downloading' });
  await expect.poll(() => refusals()).toEqual([`1.3.0|${SHA}`]);
  await expect.poll(() => readdirSync(join(dir, 'pelmora-update'))).toEqual([]);
  expect(await updates.check()).toMatchObject({ error: expect.stringContaining('safety check') });
  expect({ events, taken }).toEqual({ events: [], taken: [] });
});

test("an update that the system can't install is downloaded once, and the owner reads what to do", async () => {
  let tries = 0;
  const take = async () => {
    tries++;
    throw new Error('Cannot update while running on a read-only volume.');
  };
  const { updates, asked } = await setUp({}, { take });
  for (const n of [1, 2, 3]) {
    await updates.check();
    await expect.poll(() => tries).toBe(n);
  }
  expect(asked().filter((path) => path === 'Pelmora.exe')).toHaveLength(1);
  expect(await updates.check()).toMatchObject({ error: expect.stringContaining('Applications folder') });
});

test("an update isn't refused just because the signature list can't be read", async () => {
  const { updates, answers, refusals, events } = await setUp({ 'signatures.json': 'not JSON' });
  expect(await updates.check()).toEqual({
    state: 'error',
    error: "Couldn't reach the update server. Check your internet and try again.",
  });
  expect(refusals()).toEqual([]);
  answers['signatures.json'] = [entry('1.3.0')];
  await updates.check();
  await expect.poll(() => events).toHaveLength(1);
});

test('development copies, the Store build and copies without a key never ask the server', async () => {
  for (const [more, expected] of [
    [{ packaged: false }, { state: 'dev' }],
    [{ store: true }, { state: 'store' }],
    [
      { key: '' },
      { state: 'error', error: expect.stringContaining('Automatic updates are off in this version.') },
    ],
  ] as const) {
    const { updates, asked } = await setUp({}, more);
    expect(await updates.check()).toEqual(expected);
    expect(updates.install()).toEqual({ ok: false });
    expect(asked()).toEqual([]);
  }
  const { updates } = await setUp({ 'latest.json': { version: '1.2.3', files: [] } });
  expect(await updates.check()).toEqual({ state: 'latest', version: '1.2.3' });
});

test('on Windows the installer runs when Pelmora quits, and starts it again only if that was requested', async () => {
  const ran: string[] = [];
  let windowGone: (() => void) | undefined;
  const file = join(tempDir(), 'new.exe');
  writeFileSync(file, '');
  let exit = () => {};
  const installer = windowsInstaller((then) => (windowGone = then), {
    onExit: (f) => void (exit = f),
    run: (program, args) => ran.push([program, ...args].join(' ')),
  });
  exit();
  expect(installer.startsAgain()).toBe(false);
  await installer.take(file);
  installer.restart();
  exit();
  windowGone!();
  exit();
  expect(ran).toEqual([`${file} --updated /S`, `${file} --updated /S --force-run`]);
  expect(installer.startsAgain()).toBe(true);

  // Windows has deleted the installer, so Pelmora restarts without an update.
  rmSync(file);
  expect(installer.startsAgain()).toBe(false);
  installer.restart();
  expect(windowGone).toBe(undefined);
  exit();
  expect(ran).toHaveLength(2);
});
