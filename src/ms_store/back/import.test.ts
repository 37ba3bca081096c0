import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { applyStaged, check, decline, stage } from './api.js';

/** Files that another program has locked. Each entry makes one attempt to read or copy that file fail. */
const held = vi.hoisted((): string[] => []);
/** A file that can never be read, like one on a bad spot of the disk. */
const broken = vi.hoisted(() => ({ path: '' }));
vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>();
  const unlessHeld =
    <T>(call: (path: string, more: string) => Promise<T>) =>
    async (path: string, more: string) => {
      if (path === broken.path) throw Object.assign(new Error('unreadable'), { code: 'EIO' });
      if (held[0] !== path) return call(path, more);
      held.shift();
      throw Object.assign(new Error('held'), { code: 'EBUSY' });
    };
  return {
    ...real,
    readFile: unlessHeld((path, as) => real.readFile(path, as as 'utf8')),
    copyFile: unlessHeld(real.copyFile),
  };
});

const log = () => {};
const PHOTO = `${'a1'.repeat(32)}.png`;
const OFFICE = { settings: { setupDone: true, biz: { name: 'Pottery' } }, inbox: [{}, {}], schedules: [{}] };

/** The data folders of a downloaded Pelmora with an office and keys, and of a new Store build. */
function folders(more: Record<string, unknown> = {}) {
  const dir = tempDir();
  const [oldDir, newDir] = [join(dir, 'old'), join(dir, 'new')];
  mkdirSync(join(oldDir, 'Library photos'), { recursive: true });
  mkdirSync(newDir);
  const files: Record<string, unknown> = {
    'state.json': OFFICE,
    'vault.json': { enc: 'QUJDREVGR0hJSktM' },
    'Local State': { os_crypt: {} },
    'device.json': { id: 'old-device' },
    [`Library photos/${PHOTO}`]: 'picture',
    ...more,
  };
  for (const [name, content] of Object.entries(files))
    if (content !== null)
      writeFileSync(join(oldDir, name), typeof content === 'string' ? content : JSON.stringify(content));
  const here = (name: string, content: unknown) => writeFileSync(join(newDir, name), JSON.stringify(content));
  const read = (name: string) => JSON.parse(readFileSync(join(newDir, name), 'utf8')) as unknown;
  const copy = (now = 7) => stage({ oldDir, newDir, now, onProgress: () => {} });
  return { oldDir, newDir, here, read, copy };
}

const print = (dir: string) =>
  (readdirSync(dir, { recursive: true }) as string[])
    .filter((name) => name !== 'Library photos')
    .sort()
    .map(
      (name) =>
        `${name} ${createHash('sha1')
          .update(readFileSync(join(dir, name)))
          .digest('hex')}`,
    );

test('a staged office is imported at the next start, and the old folder isn’t changed', async () => {
  const { oldDir, newDir, here, read } = folders({
    'watch.json': { spend: [] },
    'money.json': { v: 1000 },
    'printers.json': '{"pri',
  });
  const before = print(oldDir);
  here('state.json', { settings: {}, inbox: [] });
  mkdirSync(join(newDir, '.import-tmp-1'));
  expect(await check(oldDir, newDir, false)).toEqual({
    offer: true,
    replaces: false,
    lost: [],
    running: false,
    found: { business: 'Pottery', results: 2, schedules: 1, keys: true, photos: 1 },
  });
  const seen: unknown[] = [];
  expect(await stage({ oldDir, newDir, now: 7, onProgress: (p) => seen.push(p) })).toMatchObject({
    ok: true,
    copied: ['state.json', 'vault.json', 'Local State', 'device.json', 'Library photos (1)'],
    skipped: [
      'printers.json: damaged',
      'money.json: not what Pelmora expects',
      'watch.json: not what Pelmora expects',
    ],
  });
  expect(seen).toEqual([
    { done: 0, total: 1, bytes: 0, totalBytes: 7 },
    { done: 1, total: 1, bytes: 7, totalBytes: 7 },
  ]);
  expect(readdirSync(newDir).sort()).toEqual(['.import-staged', 'state.json']);
  expect(await check(oldDir, newDir, true)).toMatchObject({ offer: false, reason: 'waiting for a restart' });

  expect(applyStaged(newDir, 9, log)).toMatchObject({ failed: [], skipped: { length: 3 } });
  expect(read('state.json')).toMatchObject(OFFICE);
  expect(read('before-import-9/state.json')).toEqual({ settings: {}, inbox: [] });
  expect(readFileSync(join(newDir, 'Library photos', PHOTO), 'utf8')).toBe('picture');
  expect(existsSync(join(newDir, '.import-staged'))).toBe(false);
  expect(await check(oldDir, newDir, false)).toMatchObject({ reason: 'already answered' });
  expect(await check(oldDir, newDir, true)).toMatchObject({ offer: true, replaces: true });
  expect(applyStaged(newDir, 10, log)).toBe(null);
  expect(print(oldDir)).toEqual(before);
});

test('an office whose backup is its only readable file is imported from that', async () => {
  const { newDir, here, read, copy } = folders({ 'state.json': '{"tea', 'state.bak.json': OFFICE });
  here('state.json', { inbox: [{}] });
  await copy();
  applyStaged(newDir, 9, log);
  expect(read('state.json')).toMatchObject(OFFICE);
});

test('an office that another program locks for a moment is still copied, not its older backup', async () => {
  const { oldDir, newDir, read, copy } = folders({ 'state.bak.json': { inbox: [] } });
  const office = join(oldDir, 'state.json');
  held.push(office, office, join(oldDir, 'Library photos', PHOTO));
  expect(await copy()).toMatchObject({ ok: true });
  applyStaged(newDir, 9, log);
  expect(read('state.json')).toMatchObject(OFFICE);
});

test('an office is copied even if one of its photos can’t be read', async () => {
  const other = PHOTO.replace('a', 'b');
  const { oldDir, copy } = folders({ [`Library photos/${other}`]: 'picture' });
  broken.path = join(oldDir, 'Library photos', PHOTO);
  expect(await copy()).toMatchObject({
    ok: true,
    copied: expect.arrayContaining(['state.json', 'Library photos (1)']),
    skipped: [`Library photos/${PHOTO}: can't be read`],
  });
});

test('all data files and unsaved models are imported, and this office keeps its photos and offers', async () => {
  const names = ['personalize_made.json', 'bizmgr.json', 'meshy_figures.json', 'ended_models.json'];
  const { oldDir, newDir, here, read, copy } = folders({
    ...Object.fromEntries(names.map((name) => [name, { name }])),
    'personalize.json': { offers: [{ id: 'old' }] },
    // The first versions used such names for photos.
    [`Library photos/${'b2'.repeat(12)}.jpg`]: 'picture',
  });
  mkdirSync(join(oldDir, 'unsaved models', 'a1'), { recursive: true });
  writeFileSync(join(oldDir, 'unsaved models', 'a1', 'model.json'), '{}');
  here('personalize.json', { offers: [{ id: 'here' }] });
  const existingPhoto = join(newDir, 'Library photos', PHOTO.replaceAll('a', 'b'));
  mkdirSync(join(newDir, 'Library photos'));
  writeFileSync(existingPhoto, 'mine');
  await copy();
  expect(applyStaged(newDir, 9, log)?.failed).toEqual([]);
  for (const name of names) expect(read(name)).toEqual({ name });
  expect(read('unsaved models/a1/model.json')).toEqual({});
  expect(read('personalize.json')).toMatchObject({ offers: [{ id: 'old' }, { id: 'here' }] });
  expect(readdirSync(join(newDir, 'Library photos'))).toHaveLength(3);
});

test('saved keys and the device’s id aren’t copied without the file that decrypts the keys', async () => {
  const { copy } = folders({ 'Local State': null });
  expect(await copy()).toMatchObject({
    copied: ['state.json', 'Library photos (1)'],
    skipped: [
      expect.stringMatching(/^vault.json: kept back/),
      expect.stringMatching(/^device.json: kept back/),
    ],
  });
  // Nothing is reported as skipped if no keys were saved, nor for a system file among the photos.
  const keyless = folders({ 'vault.json': null, 'Library photos/Thumbs.db': 'x' });
  expect(await keyless.copy()).toMatchObject({ ok: true, skipped: [] });
});

test('if one file can’t be replaced, nothing is changed, and no later start tries again', async () => {
  const { newDir, here, read, copy } = folders();
  here('vault.json', { enc: 'mine' });
  await copy();
  // A folder in the file's place makes the replacement fail, as a lock by another program would.
  mkdirSync(join(newDir, 'Local State', 'x'), { recursive: true });
  expect(applyStaged(newDir, 9, log)).toMatchObject({ copied: [], failed: { length: 5 } });
  expect(read('vault.json')).toEqual({ enc: 'mine' });
  expect(readdirSync(newDir).toSorted()).toEqual(['Library photos', 'Local State', 'vault.json']);
  expect(applyStaged(newDir, 10, log)).toBe(null);
});

test('an import is offered only if there is an office to import and this one isn’t in use', async () => {
  const { oldDir, newDir, here } = folders();
  const reason = async (from: string | null, to: string) => {
    const answer = await check(from, to, false);
    return answer.offer ? 'offered' : answer.reason;
  };
  expect(await reason(null, newDir)).toBe('no other data folder');
  expect(await reason(oldDir, join(oldDir, 'in'))).toBe('no other data folder');
  expect(await reason(oldDir, oldDir.toUpperCase())).toBe('no other data folder');
  expect(await reason(newDir, oldDir)).toBe('no office in the downloaded version');
  expect(await reason(oldDir, newDir)).toBe('offered');
  here('state.json', { inbox: [{}] });
  expect(await reason(oldDir, newDir)).toBe('this office is already in use');
  expect(decline(newDir, 5)).toBe(true);
  expect(await reason(oldDir, newDir)).toBe('already answered');
});

test('nothing is copied while the other Pelmora runs, or if it has no readable office', async () => {
  expect(await folders({ lockfile: '' }).copy()).toMatchObject({ ok: false, running: true });
  expect(await folders({ 'state.json': null }).copy()).toMatchObject({
    ok: false,
    error: expect.stringContaining("There's no office"),
  });
});

test('links aren’t followed when an office is copied', async () => {
  const { oldDir, copy } = folders({ 'watch.json': null });
  writeFileSync(join(oldDir, '..', 'secret.json'), '{}');
  symlinkSync(join(oldDir, '..', 'secret.json'), join(oldDir, 'watch.json'));
  symlinkSync(join(oldDir, '..', 'secret.json'), join(oldDir, 'Library photos', PHOTO.replace('a', 'b')));
  writeFileSync(join(oldDir, 'Library photos', PHOTO.toUpperCase()), 'x');
  expect(await copy()).toMatchObject({
    copied: expect.arrayContaining(['Library photos (1)']),
    skipped: expect.arrayContaining([
      'watch.json: not a plain file',
      `Library photos/${PHOTO.replace('a', 'b')}: not a plain photo file`,
      `Library photos/${PHOTO.toUpperCase()}: not a Library photo`,
    ]),
  });
});

test.each(['[]', ''])('a staged folder with an invalid ready.json is deleted: "%s"', (ready) => {
  const { newDir } = folders();
  mkdirSync(join(newDir, '.import-staged'));
  writeFileSync(join(newDir, '.import-staged', 'ready.json'), ready);
  writeFileSync(join(newDir, '.import-staged', 'state.json'), '{}');
  expect(applyStaged(newDir, 9, log)).toBe(null);
  expect(readdirSync(newDir)).toEqual([]);
});
