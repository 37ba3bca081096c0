import type { KeyName } from '../../../ai/core/providers.js';

const FAILED = "Pelmora couldn't save the key securely. Try again, or restart Pelmora.";

/**
 * Saves keys one by one and skips empty ones. Returns '' or the error message of the first key that failed.
 * Keys before that one stay saved, and keys after it aren't tried.
 */
export async function saveKeys(pairs: [name: KeyName, key: string][]): Promise<string> {
  for (const [name, key] of pairs) {
    if (!key) continue;
    const answer = await plm.keys.set(name, key).catch(() => null);
    if (answer === true) continue;
    return (answer && !answer.ok && answer.error) || FAILED;
  }
  return '';
}
