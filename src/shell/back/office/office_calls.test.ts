import { readdirSync, readFileSync, renameSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { openDataFolder } from '../../../base/back/data_folder.js';
import { tempDir } from '../../../base/fixtures/temp_dir.js';
import { good, openShop } from '../../../money/fixtures/open_shop.js';
import { UNDER_WAY } from '../../../office/core/data.js';
import { PLM } from '../../core/plm.js';
import { answerApp } from '../app_calls.js';
import { openChannels } from '../channels.js';
import { fakeHost } from '../../fixtures/fake_host.js';
import { openFolders } from '../folders.js';
import { answerKeys } from '../keys.js';
import { answerRest } from '../not_yet.js';
import { answerOffice } from './office_calls.js';
import { openPrefs } from '../prefs.js';
import { openStateFile } from './state_file.js';
import { openUnderWay } from './under_way.js';
import { openVault } from '../vault.js';

let dir: string;
let call: (channel: string, ...args: unknown[]) => Promise<unknown>;
let picked: string | null;

beforeEach(() => {
  dir = tempDir();
  picked = null;
  const fake = fakeHost(dir, {
    openFile: async () => (picked ? [picked] : []),
    saveFile: async () => picked,
    openPath: async () => {},
  });
  call = fake.call;
  const log = () => {};
  const data = openDataFolder(() => dir);
  const channels = openChannels(fake.host, () => true, log);
  const folders = openFolders(fake.host);
  const underWay = openUnderWay(data, log);
  answerOffice(channels, fake.host, folders, openStateFile(data, log), underWay, data, log);
  answerApp(channels, fake.host, folders, openPrefs(data), log, false);
  answerKeys(channels, openVault(data, fake.host.seal, log), log);
  answerRest(channels);
});

test('running work is on the disk as soon as the page reports it, so a start after a power cut knows it', async () => {
  const now = { tasks: [{ task: 'Quote the oak shelf.' }], bills: [{ agent: '02', cost: 0.02 }] };
  expect(await call('state:under-way')).toEqual({});
  expect(await call('state:note-under-way', now)).toBe(true);
  const later = openDataFolder(() => dir);
  expect(later.readJSON(UNDER_WAY)).toEqual(now);
  expect(await call('state:under-way')).toEqual(now);
});

test('a backup can be saved and read again', async () => {
  expect(await call('app:backup', '{}')).toEqual({ ok: false });
  picked = join(dir, 'my.plmbackup');
  expect(await call('app:backup', '{"team":1}')).toEqual({ ok: true, path: picked });
  expect(await call('app:restore')).toEqual({ ok: true, at: expect.any(Number), lost: [] });

  const before = readFileSync(picked, 'utf8');
  expect(await call('app:backup', 'not an office')).toEqual({
    ok: false,
    error: "Couldn't save the backup. Pick another folder and try again.",
  });
  expect(readFileSync(picked, 'utf8')).toBe(before);
});

test('restoring a backup brings back My shop and the offers that were deleted since', async () => {
  const my = openShop(dir);
  const offer = (id: string) => ({ id, title: id });
  const put = (...offers: object[]) =>
    writeFileSync(join(dir, 'personalize.json'), JSON.stringify({ v: 1, offers, blocked: [] }));
  const read = (name: string) => JSON.parse(readFileSync(join(dir, name), 'utf8')) as Record<string, unknown>;
  picked = join(dir, 'my.plmbackup');
  await my.calls.stock_save('parts', { name: 'Magnet', qty: 5 });
  put(offer('one'), offer('two'));
  await call('app:backup', '{}');
  await my.calls.stock_save('parts', { name: 'Later', qty: 5 });
  put(offer('two'), offer('three'));
  await call('app:restore');
  expect(await call('app:put-back')).toEqual({ ok: true });
  expect(good(await my.calls.state()).parts.map(({ name }) => name)).toEqual(['Magnet']);
  expect(read('personalize.json').offers).toEqual([offer('one'), offer('two'), offer('three')]);

  // A backup from an earlier version has no shop.
  writeFileSync(picked, '{"kind":"pelmora-backup","v":1,"state":{}}');
  await call('app:restore');
  expect(await call('app:put-back')).toEqual({ ok: true });
  expect(good(await my.calls.state()).parts).toHaveLength(1);
  my.quit();
});

test('a backup contains My shop, even if that was just opened from its own backup', async () => {
  const before = openShop(dir);
  await before.calls.stock_save('parts', { name: 'Magnet', qty: 5 });
  before.quit();
  renameSync(join(dir, 'money.json'), join(dir, 'money.json.bak1'));
  writeFileSync(join(dir, 'money.json'), '{"v":2,"parts":[');
  const my = openShop(dir);
  expect(good(await my.calls.state()).recovered).toBe('bak1');
  picked = join(dir, 'my.plmbackup');
  await call('app:backup', '{}');
  expect(readFileSync(picked, 'utf8')).toContain('Magnet');
  my.quit();
});

test('each damaged file of the owner is reported once', async () => {
  writeFileSync(join(dir, 'printers.json'), '{"printers":[');
  writeFileSync(join(dir, 'watch.json'), '{}');
  writeFileSync(join(dir, 'prefs.json'), '{"sync":tr');
  writeFileSync(join(dir, 'prints.json'), '{"prints":[');
  expect(await call('state:damaged')).toEqual([
    'sync and start-up settings',
    'saved printers',
    'record of prints',
  ]);
  expect(await call('state:damaged')).toEqual([]);
});

test('a file that is no backup is refused, with the reason', async () => {
  picked = join(dir, 'x.plmbackup');
  const why = async () => ((await call('app:restore')) as { error: string }).error;
  writeFileSync(picked, '{');
  expect(await why()).toBe("Couldn't read that backup: it's damaged or isn't a Pelmora backup.");
  for (const other of ['{"kind":"other","state":{}}', '{"kind":"pelmora-backup","state":[]}', 'null']) {
    writeFileSync(picked, other);
    expect(await why()).toBe("Couldn't read that backup: it isn't a Pelmora backup.");
  }
  truncateSync(picked, 301 * 1024 * 1024);
  expect(await why()).toBe("Couldn't read that backup: the file is too big.");
});

test('old results are archived in one readable file per month', async () => {
  const item = (month: number, text: string) => ({
    at: new Date(2026, month, 15, 12).getTime(),
    agent: 'Mia',
    task: 'Write',
    text,
  });
  const folder = join(dir, 'documents', 'Pelmora', 'Inbox archive');
  const items = [item(0, 'one'), item(1, 'two'), ...Array.from({ length: 2500 }, () => item(0, 'more'))];
  expect(await call('state:archive', items)).toEqual({ ok: true, dir: folder });
  expect(readdirSync(folder).toSorted()).toEqual(['2026-01.md', '2026-02.md']);
  expect(readFileSync(join(folder, '2026-02.md'), 'utf8')).toMatch(
    /^\n\n---\n## Mia · .+\n\*\*Task:\*\* Write\n\ntwo\n$/,
  );
  expect(readFileSync(join(folder, '2026-01.md'), 'utf8').split('\n---\n')).toHaveLength(2000);

  // Each synced computer has a file of its own.
  writeFileSync(join(dir, 'prefs.json'), '{"sync":true}');
  await call('state:archive', [item(1, 'three')]);
  expect(readdirSync(folder).filter((name) => /^2026-02 \(.+\)\.md$/.test(name))).toHaveLength(1);
});

test('every call returns a result, whatever it is given', async () => {
  const calls = Object.values(PLM)
    .flatMap((group) => Object.values(group))
    .filter((member) => member.kind === 'call');
  const strangeValues = [
    undefined,
    null,
    -1,
    '\0',
    [],
    { length: -1 },
    Object.create(null),
    'x'.repeat(5000),
    [null, 5],
  ];
  for (const { channel } of calls)
    for (const value of strangeValues) {
      const answer = await call(channel, value, value, value);
      if (channel !== 'app:open') expect(answer, channel).toBeDefined();
    }
});
