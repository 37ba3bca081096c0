import { readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openDataFolder } from '../../base/back/data_folder.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { fakeHost } from '../fixtures/fake_host.js';
import { sendFeedback, type PostJson } from './feedback.js';
import { notifyOwner } from './notices.js';
import { saveReport } from './support_report.js';
import { usageCounts } from './usage_counts.js';
import { openVault } from './vault.js';
import type { MainWindow } from './window/window.js';

test('only known events are counted, and only a limited number per day', () => {
  const posted: object[] = [];
  let time = Date.UTC(2026, 0, 1, 23);
  const track = usageCounts(
    async (_path, body) => (posted.push(body), null),
    () => time,
  );
  for (const good of [
    'open',
    'task:17',
    'studio:open',
    'setup:key-ok:gemini:keyonly',
    'setup:key-fail:openai:rejected',
  ])
    expect(track(good), good).toBe(true);
  for (const bad of ['task:1', 'task:18', 'studio:x', 'open ', 'opened', 'export:txt', undefined, {}])
    expect(track(bad), String(bad)).toBe(false);
  expect(posted[0]).toEqual({ e: 'app:p:open' });
  for (let i = 5; i < 300; i++) track('open');
  expect(track('open')).toBe(false);
  time += 2 * 3_600_000;
  expect(track('open')).toBe(true);
});

test('feedback is cut to its limits, and every failure has a message for the owner', async () => {
  const dir = tempDir();
  const data = openDataFolder(() => dir);
  const vault = openVault(data, fakeHost(dir).host.seal, () => {});
  let body: Record<string, unknown> = {};
  let answer: Response | null = Response.json({ ok: true });
  const post: PostJson = async (_path, sent) => ((body = sent as typeof body), answer);
  const send = (form: unknown) => sendFeedback(form, '1.0.0', data, vault, post);

  for (const [given, rating] of [
    [0, 1],
    [undefined, 1],
    ['x', 1],
    [7, 5],
    [3.6, 4],
    [Infinity, 5],
  ])
    expect([await send({ rating: given }), body.rating]).toEqual([{ ok: true }, rating]);
  const { who, token } = body;
  expect(who).toMatch(/^[0-9a-f]{24}$/);
  expect(token).toMatch(/^[\w-]{32}$/);
  await send(null);
  expect(body).toMatchObject({ who, token, text: '', publish: false });

  answer = Response.json({ error: 'Too many today.' }, { status: 429 });
  expect(await send({})).toEqual({ ok: false, error: 'Too many today.' });
  answer = new Response('<html>', { status: 500 });
  expect(await send({})).toEqual({ ok: false, error: "Couldn't send it right now. Try again later." });
  answer = null;
  expect(await send({})).toMatchObject({
    error: expect.stringMatching(/^Couldn't reach the Pelmora server/),
  });
});

test('the support report names the saved keys, but never a key or a person', async () => {
  const dir = tempDir();
  const path = join(dir, 'report.txt');
  const { host } = fakeHost(dir, { saveFile: async () => path });
  const data = openDataFolder(() => dir);
  const vault = openVault(data, host.seal, () => {});
  vault.edit((secrets) => Object.assign(secrets, { gemini: 'AIza-secret', phones: ['x'] }));
  writeFileSync(join(dir, 'pelmora.log.old'), 'x'.repeat(70_000));
  writeFileSync(join(dir, 'pelmora.log'), `open ${homedir()}/Models/dragon for Bob/m.stl\n`);

  expect(await saveReport(host, data, vault, () => {}, { tabs: 4 }, { store: true, moved: false })).toEqual({
    ok: true,
    path,
  });
  const report = readFileSync(path, 'utf8');
  expect(report).toMatch(/^Pelmora support report\nMade: .+\nVersion: 1\.2\.3 /);
  expect(report).toContain('Keys saved for: gemini (keys themselves are not included)\nVault readable: true');
  expect(report).toContain('App info: {"tabs":4}\n\n--- recent errors ---\n');
  expect(report).toContain('\nInstalled from: Microsoft Store (data folder not moved)\n');
  expect(report).toContain('/Models/<model>/m.stl');
  expect(report).not.toMatch(/secret|dragon/);
  expect(report).not.toContain(homedir());
  expect(report.split('recent errors ---\n')[1]!.length).toBeLessThanOrEqual(60_000);
});

test('a click on a notification opens the Inbox; while the owner looks at the office, there is none', () => {
  const events: string[] = [];
  let click = () => {};
  const host: Parameters<typeof notifyOwner>[0] = {
    notify(notice) {
      events.push(notice.title);
      click = () => notice.onClick!();
      return true;
    },
  };
  const window = (front: boolean): MainWindow => ({
    open() {},
    show: () => void events.push('show'),
    inFront: () => front,
    isOpen: () => true,
    toWin: ({ channel }, ..._data) => void events.push(channel),
  });
  expect(notifyOwner(host, window(true), 'Mia finished', '')).toBe(false);
  expect(notifyOwner(host, window(false), 'Mia finished', '')).toBe(true);
  click();
  expect(events).toEqual(['Mia finished', 'show', 'open-inbox']);
});
