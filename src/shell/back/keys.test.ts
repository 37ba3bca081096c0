/*
 * Tests the key channels from the page's call down to the vault file. Each test gets a fake host,
 * a real vault in a temporary folder and the real answers between them. The variable sealing
 * switches the encryption off in the middle of a test, and the tests then check both what the
 * owner is told and what is left on disk.
 */
import { readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { openDataFolder } from '../../base/back/data_folder.js';
import { words } from '../../base/back/platform.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openChannels } from './channels.js';
import { fakeHost } from '../fixtures/fake_host.js';
import { answerKeys } from './keys.js';
import { openVault, type Vault } from './vault.js';

let dir: string;
let sealing: boolean;
let vault: Vault;
let call: (channel: string, ...args: unknown[]) => Promise<unknown>;

beforeEach(() => {
  dir = tempDir();
  sealing = true;
  const fake = fakeHost(dir);
  call = fake.call;
  const real = fake.host.seal;
  const unavailable = () => {
    throw new Error('no keychain');
  };
  const data = openDataFolder(() => dir);
  vault = openVault(
    data,
    {
      // Each function reads sealing when it is called, so a test can change it after the vault has
      // been opened.
      available: () => sealing,
      seal: (text) => (sealing ? real.seal(text) : unavailable()),
      unseal: (bytes) => (sealing ? real.unseal(bytes) : unavailable()),
    },
    () => {},
    { now: () => 5, wait() {} },
  );
  answerKeys(
    openChannels(
      fake.host,
      () => true,
      () => {},
    ),
    vault,
    () => {},
  );
});

const path = () => join(dir, 'vault.json');

test('a key is saved encrypted, reported, and removed', async () => {
  // Pasted text can carry invisible characters. A plain trim() would leave the zero-width space in
  // the key.
  expect(await call('keys:set', 'gemini', '  AIza-secret\u200b ')).toBe(true);
  expect(vault.read()).toEqual({ gemini: 'AIza-secret' });
  expect(readFileSync(path(), 'utf8')).not.toContain('secret');
  expect(await call('keys:status')).toMatchObject({
    anthropic: false,
    openai: false,
    gemini: true,
    grok: false,
    deepseek: false,
    tripo: false,
    meshy: false,
    perplexity: false,
  });
  // Saving a blank key removes the entry instead of storing an empty string.
  expect(await call('keys:set', 'gemini', '   ')).toBe(true);
  expect(vault.read()).toEqual({});
});

test('forgetting the AI keys keeps the paired phones and the sync code', async () => {
  // Phones and the sync code share the vault with the keys, so clearing the whole vault would
  // unpair the phones.
  vault.update((secrets) => Object.assign(secrets, { phones: [1], syncCode: 'abc', tripo: 't' }));
  expect(await call('keys:forget-all')).toEqual({ ok: true });
  expect(vault.read()).toEqual({ phones: [1], syncCode: 'abc' });
});

test('an invalid key or service is refused with a message for the owner', async () => {
  const error = (text: string) => ({ ok: false, error: text });
  // The vault does have an entry called phones, but it isn't a provider, so this channel must not
  // overwrite it.
  expect(await call('keys:set', 'phones', 'x')).toEqual(error('Pick an AI provider first.'));
  expect(await call('keys:set', 'tripo', 'x'.repeat(4001))).toMatchObject({ ok: false });
  // A shortened key, a key with a label, and two keys at once. Both channels have to refuse them
  // in the same way.
  for (const pasted of ['sk-abc…xyz', 'My key: sk-abc', 'sk-abc\nsk-def'])
    for (const channel of ['keys:set', 'keys:test'])
      expect(await call(channel, 'openai', pasted)).toEqual(
        error("That doesn't look like a key. Copy it again from the provider's website."),
      );
  expect(await call('keys:test', 'syncCode')).toEqual(error('Unknown provider.'));
  // A blank argument counts as nothing pasted, so the test looks for a saved key and finds none.
  expect(await call('keys:test', 'openai', ' ')).toEqual(error('No key saved yet.'));
});

test('a vault from another computer is renamed, not lost', async () => {
  // These bytes weren't made by the fake seal, which throws for anything without its own prefix,
  // as a real system does for another account's data.
  writeFileSync(path(), '{"enc":"AAAA"}');
  vault.update((secrets) => (secrets.phones = []));
  expect(vault.read()).toEqual({});
  // Neither reading nor this update moves the file. It is set aside only once a new key is saved
  // below.
  expect(readdirSync(dir)).toEqual(['vault.json']);
  expect(vault.trouble()).toContain('Save your AI key in Settings again');

  expect(await call('keys:set', 'grok', 'k')).toBe(true);
  expect(vault.trouble()).toBe('');
  expect(vault.read()).toEqual({ grok: 'k' });
  // The 5 in the name comes from the fixed clock in beforeEach, and the old content is unchanged.
  expect(readFileSync(join(dir, 'vault.unreadable-5.json'), 'utf8')).toBe('{"enc":"AAAA"}');
});

test('a good vault stays in place while sealing is unavailable', async () => {
  await call('keys:set', 'grok', 'k');
  const before = readFileSync(path(), 'utf8');
  sealing = false;
  expect(await call('keys:status')).toMatchObject({ grok: false });
  expect(await call('keys:trouble')).toBe(words().vaultMissing);
  // Even removing a key is refused, because the vault can't be rewritten without reading its other
  // entries first.
  expect(await call('keys:set', 'grok', '')).toEqual({
    ok: false,
    error: words().vaultMissing,
  });
  // The file must not be set aside as unreadable here: it opens again once sealing is back.
  expect(readdirSync(dir)).toEqual(['vault.json']);
  expect(readFileSync(path(), 'utf8')).toBe(before);
});

test('a locked vault is left alone, and the owner is asked to wait', async () => {
  // A link to itself can't be opened, yet it isn't a missing file either, so it behaves like a
  // vault that another program has locked.
  symlinkSync('vault.json', path());
  expect(await call('keys:set', 'grok', 'k')).toMatchObject({
    error: expect.stringMatching(/^Pelmora couldn't open its encrypted settings file right now/),
  });
  // Deletes only the link. With nothing in the way, the same call succeeds.
  rmSync(path());
  expect(await call('keys:set', 'grok', 'k')).toBe(true);
});
