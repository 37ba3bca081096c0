import { testKey, whyOf } from '../../ai/back/api.js';
import { KEY_NAMES, type KeyName } from '../../ai/core/providers.js';
import { answerPage, type Log } from '../../base/back/context.js';
import { plain } from '../../base/back/plain_errors.js';
import type { Result } from '../../base/core/result.js';
import { copied } from '../../base/core/unseen.js';
import { KEYS, type KeyStatus, type KeyTest } from '../core/channels.js';
import type { Channels } from './channels.js';
import type { Vault } from './vault.js';

/**
 * The characters of a key. No service uses others, and a key with others would fail before the request is sent, which
 * would look like a missing connection.
 */
const KEY = /^[\x21-\x7e]{0,4000}$/;
const NO_KEY = "That doesn't look like a key. Copy it again from the provider's website.";

/** Returns the saved key, or '' if there is none. It is read at every call, so that a new key is used at once. */
export function savedKey(vault: Vault, name: KeyName): string {
  const key = vault.read()[name];
  return typeof key === 'string' ? key : '';
}

export function answerKeys(channels: Channels, vault: Vault, log: Log): void {
  answerPage(channels, KEYS, {
    status() {
      const secrets = vault.read();
      return Object.fromEntries(KEY_NAMES.map((name) => [name, Boolean(secrets[name])])) as KeyStatus;
    },

    trouble: () => vault.trouble(),

    set(name, given) {
      if (!isKeyName(name)) return no('Pick an AI provider first.');
      const key = copied(given);
      if (!KEY.test(key)) return no(NO_KEY);
      try {
        vault.edit((secrets) => {
          if (key) secrets[name] = key;
          else delete secrets[name];
        });
        return true;
      } catch (error) {
        log('keys:set', error);
        const sorry = "Pelmora couldn't save the key securely. Try again, or restart Pelmora.";
        return no(plain(error, sorry, "the app's data folder"));
      }
    },

    async test(name, given, model) {
      if (!isKeyName(name)) return no('Unknown provider.');
      const key = copied(given) || savedKey(vault, name);
      if (!key) return no('No key saved yet.');
      if (!KEY.test(key)) return no(NO_KEY);
      try {
        return { ok: true, ...(await testService(name, key, typeof model === 'string' ? model : '')) };
      } catch (error) {
        return { ok: false, error: plain(error), why: whyOf(error) };
      }
    },

    forgetAll() {
      try {
        vault.edit((secrets) => {
          for (const name of KEY_NAMES) delete secrets[name];
        });
        return { ok: true };
      } catch (error) {
        log('keys:forget-all', error);
        const sorry = "Pelmora couldn't remove the keys. Restart Pelmora and try again.";
        return no(plain(error, sorry, "the app's data folder"));
      }
    },
  });
}

/** The features are imported only here, because Pelmora has to start even if one of them is missing. */
async function testService(name: KeyName, key: string, model: string): Promise<KeyTest> {
  if (name === 'perplexity') {
    await (await import('../../research/back/api.js')).testKey(key);
    return {};
  }
  if (name === 'tripo') return (await import('../../threed/back/api.js')).testTripo(key);
  if (name === 'meshy') return (await import('../../threed/back/api.js')).meshyBalance(key);
  const found = await testKey(name, key, model);
  if (found === true) return {};
  return {
    model: found.model ?? null,
    from: found.from ?? null,
    why: found.why ?? '',
    keyOnly: found.keyOnly === true,
    note: found.note ?? '',
  };
}

function isKeyName(name: unknown): name is KeyName {
  return (KEY_NAMES as readonly unknown[]).includes(name);
}

function no(error: string): Result & { ok: false } {
  return { ok: false, error };
}
