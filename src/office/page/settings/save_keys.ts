import type { KeyName } from '../../../ai/core/providers.js';

const FAILED = "Pelmora couldn't save the key securely. Try again, or restart Pelmora.";

/**
 * Stores keys one by one; empty ones are skipped. Answers nothing, or the sentence for the first that failed:
 * those before it stay stored and those after it are not tried.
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
