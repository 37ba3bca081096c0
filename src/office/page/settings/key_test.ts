import type { ProviderId } from '../../../ai/core/providers.js';
import type { Result } from '../../../base/core/result.js';
import type { KeyTest } from '../../../shell/core/channels.js';
import { modelName } from '../../../ai/core/models.js';
import { gemWhy } from '../../core/gemini.js';
import { EST_CREDITS } from '../../../threed/core/meshy_price.js';
import { PROV } from '../../core/providers.js';

/** Tests an API key. If the back end doesn't answer, the test has failed. */
export async function testKey(name: string, key: string, model?: string): Promise<Result<KeyTest>> {
  try {
    return await plm.keys.test(name, key, model);
  } catch {
    return { ok: false, error: "Pelmora couldn't test the key. Try again.", why: 'other' };
  }
}

export function keyTestLine(id: ProviderId, answer: Result<KeyTest>): string {
  if (!answer.ok) return answer.error ?? '';
  if (answer.keyOnly)
    return `Your key works. ${answer.note || "Gemini isn't answering right now. Try a task in a few minutes."}`;
  if (answer.from && answer.model && answer.from !== answer.model) {
    const [asked, used] = [modelName(answer.from), modelName(answer.model)];
    const back = answer.why === 'gone' ? '' : " until it's back";
    return `Key works. ${asked} ${gemWhy(answer.why ?? '')}, so your agents use ${used}${back}.`;
  }
  return `Key works. Your agents can use ${PROV[id].label}.`;
}

/** The result of testing a Tripo or Meshy key, with the owner's remaining credits. */
export function creditLine(name: 'tripo' | 'meshy', answer: Result<KeyTest>): string {
  if (!answer.ok) return answer.error ?? '';
  const { balance } = answer;
  if (typeof balance !== 'number') return 'Key works.';
  const models = name === 'meshy' ? ` (about ${Math.floor(balance / EST_CREDITS)} models)` : '';
  return `Key works. Balance: ${balance} credits${models}.`;
}
