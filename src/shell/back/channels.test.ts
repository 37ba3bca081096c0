import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { appPage, openChannels } from './channels.js';
import { fakeHost } from '../fixtures/fake_host.js';

test("only the application's own page can use a channel", async () => {
  const dir = tempDir();
  const page = join(dir, 'Page Folder', 'index.html');
  const url = pathToFileURL(page).href;
  const { host, callFrom } = fakeHost(dir);
  const channels = openChannels(host, appPage(page), () => {});
  channels.handle('a:b', () => 'answer');
  channels.handleSync('a:sync', null, () => 'answer');

  for (const own of [url, `${url}?a=1#b`, url.toUpperCase().replace('FILE:', 'file:')])
    expect(await callFrom(own, 'a:b'), own).toBe('answer');
  for (const other of [
    url.replace('index', 'other'),
    'https://example.com/index.html',
    'about:blank',
    'file:///%',
    `data:text/html,${url}`,
  ]) {
    await expect(callFrom(other, 'a:b'), other).rejects.toThrow('Not allowed.');
    expect(await callFrom(other, 'a:sync')).toBe(null);
  }
});

test('after a handler fails, the page sees neither a path nor an error code', async () => {
  const { host, call } = fakeHost(tempDir());
  const logged: unknown[] = [];
  const channels = openChannels(
    host,
    () => true,
    (...parts) => logged.push(...parts),
  );
  const failure = new Error("ENOENT: no such file, open '/home/ann/x'");
  channels.handle('a:b', () => {
    throw failure;
  });
  await expect(call('a:b')).rejects.toThrow('Something went wrong. Try again, or restart Pelmora.');
  expect(logged).toContain(failure);
});
