import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { Sealing } from './host.js';

/**
 * Encrypts with a key from a file that only this user may read. This is weaker than the encryption by Windows and
 * macOS: good enough for development, but not for owners.
 */
export function fileSealing(keyFile: () => string): Sealing {
  let key: Buffer | undefined;
  const loadKey = (): Buffer => {
    if (key) return key;
    const file = keyFile();
    mkdirSync(dirname(file), { recursive: true });
    // A power cut or a full disk may have left the file empty. It can be replaced, because nothing was ever encrypted
    // with an empty key.
    if (existsSync(file) && statSync(file).size !== 32) rmSync(file);
    try {
      writeFileSync(file, randomBytes(32), { mode: 0o600, flag: 'wx', flush: true });
    } catch (e) {
      if ((e as NodeJS.ErrnoException).code !== 'EEXIST') throw e;
    }
    return (key = readFileSync(file));
  };
  return {
    available() {
      try {
        return loadKey().length === 32;
      } catch {
        return false;
      }
    },
    seal(text) {
      const iv = randomBytes(12);
      const cipher = createCipheriv('aes-256-gcm', loadKey(), iv);
      const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([iv, cipher.getAuthTag(), body]);
    },
    unseal(bytes) {
      const cipher = createDecipheriv('aes-256-gcm', loadKey(), bytes.subarray(0, 12));
      cipher.setAuthTag(bytes.subarray(12, 28));
      return Buffer.concat([cipher.update(bytes.subarray(28)), cipher.final()]).toString('utf8');
    },
  };
}
