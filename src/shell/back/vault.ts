import { renameSync } from 'node:fs';
import type { Log } from '../../base/back/context.js';
import type { DataFolder } from '../../base/back/data_folder.js';
import { words } from '../../base/back/platform.js';
import { openText, pause, SHORT_WAITS, type Pause } from '../../base/back/whole_file.js';
import { PlainError } from '../../base/core/plain_error.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import type { Sealing } from '../../desktop/back/api.js';
import { VAULT } from '../core/data.js';

export interface Vault {
  /** Returns the secrets, or an empty record if the vault can't be used. */
  read(): Fields;
  /** Returns false if a vault exists but can't be used. */
  readable(): boolean;
  /** Returns the secrets, or null if a vault exists but can't be used. */
  readFine(): Fields | null;
  /** Makes a change that the owner asked for. Throws a message for the owner if it can't be saved. */
  edit(change: (secrets: Fields) => void): void;
  /**
   * Makes a change that nobody waits for. It is skipped if the vault can't be read. Returns whether the change was
   * saved.
   */
  update(change: (secrets: Fields) => void): boolean;
  /** Why the vault can't be used, in words for the owner; '' if it can. */
  trouble(): string;
}

type Found = { state: 'fine'; secrets: Fields } | { state: 'locked' | 'unusable' };

const LOCKED =
  "Pelmora couldn't open its encrypted settings file right now (another program may be using it). Wait a moment and try again.";

const UNUSABLE =
  "Pelmora can't read its encrypted settings file anymore. Save your AI key in Settings again: that makes a new file. Then try again.";

/**
 * Opens the vault with the owner's keys and other secrets. The operating system encrypts ("seals") them, so that no
 * other account or computer can read them.
 */
export function openVault(
  data: DataFolder,
  seal: Sealing,
  log: Log,
  { wait = pause, now = Date.now }: { wait?: Pause; now?: () => number } = {},
): Vault {
  const path = () => data.file(VAULT.name);

  function look(): Found {
    const opened = openText(path(), SHORT_WAITS, wait);
    if (opened.state === 'missing') return { state: 'fine', secrets: {} };
    if (opened.state === 'blocked') return { state: 'locked' };
    try {
      const { enc } = JSON.parse(opened.text) as { enc: string };
      const secrets: unknown = JSON.parse(seal.unseal(Buffer.from(enc, 'base64')));
      return isRecord(secrets) ? { state: 'fine', secrets } : { state: 'unusable' };
    } catch {
      return { state: 'unusable' };
    }
  }

  function write(secrets: Fields): void {
    const enc = Buffer.from(seal.seal(JSON.stringify(secrets))).toString('base64');
    data.writeJSON(VAULT, { enc });
  }

  return {
    read() {
      const found = look();
      return found.state === 'fine' ? found.secrets : {};
    },
    readable: () => look().state === 'fine',
    readFine() {
      const found = look();
      return found.state === 'fine' ? found.secrets : null;
    },
    edit(change) {
      // Checked first, because a vault that can't be read is renamed below. While sealing is unavailable, that could be
      // a good one.
      if (!seal.available()) throw new PlainError(words().vaultMissing);
      const found = look();
      if (found.state === 'locked') throw new PlainError(LOCKED);
      if (found.state === 'unusable') {
        renameSync(path(), data.file(`vault.unreadable-${now()}.json`));
        log('vault unreadable; started a fresh one');
      }
      const secrets = found.state === 'fine' ? found.secrets : {};
      change(secrets);
      write(secrets);
    },
    update(change) {
      try {
        const found = look();
        if (found.state !== 'fine' || !seal.available()) return false;
        change(found.secrets);
        write(found.secrets);
        return true;
      } catch {
        // The next update tries again.
        return false;
      }
    },
    trouble() {
      const found = look();
      if (found.state === 'fine') return '';
      if (found.state === 'locked') return LOCKED;
      // Sealing is also unavailable after the owner has denied access to the Mac's Keychain.
      return seal.available() ? UNUSABLE : words().vaultMissing;
    },
  };
}

/** The ways in which the sync code may appear in a text: whole, or in groups of five. */
export function syncCodes(vault: Vault): string[] {
  const code = vault.read().syncCode;
  return typeof code === 'string' && code ? [code, code.match(/.{1,5}/g)!.join('-')] : [];
}
