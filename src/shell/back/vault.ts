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
  /** What the vault holds; empty when it can't be used. */
  read(): Fields;
  /** False while a vault is there but can't be used. */
  readable(): boolean;
  /** The same in one look: null while a vault is there but can't be used. */
  readFine(): Fields | null;
  /** A change the owner asked for; throws the owner's sentence when it can't be kept. */
  edit(change: (secrets: Fields) => void): void;
  /** A change nobody waits for: skipped unless the vault could be read. False when it wasn't kept. */
  update(change: (secrets: Fields) => void): boolean;
  /** Why it can't be used, in the owner's words; empty when it can. */
  trouble(): string;
}

type Found = { state: 'fine'; secrets: Fields } | { state: 'locked' | 'unusable' };

const LOCKED =
  "Pelmora couldn't open its encrypted settings file right now (another program may be using it). Wait a moment and try again.";

const UNUSABLE =
  "Pelmora can't read its encrypted settings file anymore. Save your AI key in Settings again: that makes a new file. Then try again.";

/** Keys and other secrets, sealed by the operating system so that no other account or computer can read them. */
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
      // Before anything is set aside: a vault that can't be opened while sealing is away may be a good one.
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
        // Nobody waits for it; the next update tries again.
        return false;
      }
    },
    trouble() {
      const found = look();
      if (found.state === 'fine') return '';
      if (found.state === 'locked') return LOCKED;
      // As after a No to the Mac's Keychain.
      return seal.available() ? UNUSABLE : words().vaultMissing;
    },
  };
}

/** The sync code as it may stand in a text: whole, and in groups of five. */
export function syncCodes(vault: Vault): string[] {
  const code = vault.read().syncCode;
  return typeof code === 'string' && code ? [code, code.match(/.{1,5}/g)!.join('-')] : [];
}
