import type { Ending } from '../../ai/back/api.js';
import { cleanText, wholeSentences } from '../core/clean.js';
import { ResearchError } from '../core/failure.js';

/** An answer's text without what broke off at its end. One that says nothing fails, and may have cost all the same. */
export function saidBy(who: string, said: string, ending: Ending, isBacked: boolean, cost?: number): string {
  if (ending === 'declined')
    throw new ResearchError(
      'failed',
      `${who} declined this question. Try wording it differently.`,
      undefined,
      cost,
    );
  const answer = cleanText(ending === 'whole' ? said : wholeSentences(said));
  if (!answer && !isBacked) throw new ResearchError('bad', `${who} sent an empty answer.`, undefined, cost);
  return answer;
}
