import type { Ending } from '../../ai/back/api.js';
import { cleanText, wholeSentences } from '../core/clean.js';
import { ResearchError } from '../core/failure.js';

/**
 * Returns the text of an answer, without an unfinished last sentence. Throws if the service declined, or sent neither
 * text nor sources. The error contains the cost, because the lookup may be billed all the same.
 */
export function answerText(
  who: string,
  text: string,
  ending: Ending,
  isBacked: boolean,
  cost?: number,
): string {
  if (ending === 'declined')
    throw new ResearchError(
      'failed',
      `${who} declined this question. Try wording it differently.`,
      undefined,
      cost,
    );
  const answer = cleanText(ending === 'whole' ? text : wholeSentences(text));
  if (!answer && !isBacked) throw new ResearchError('bad', `${who} sent an empty answer.`, undefined, cost);
  return answer;
}
