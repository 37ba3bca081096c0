import { brokenOff, declined, type AiError } from './errors.js';
import type { ProviderId } from '../core/providers.js';
import type { AiResult } from '../core/request.js';

/** How an answer ended. Only a whole one is finished work; one that was cut can be continued. */
export type Ending = 'whole' | 'cut' | 'declined' | 'broken off';

const WHOLE = ['stop', 'end_turn', 'stop_sequence', 'completed', 'tool_calls', 'tool_use', 'function_call'];
const CUT = ['length', 'max_tokens', 'max_output_tokens', 'model_context_window_exceeded', 'pause_turn'];
/** Gemini wrote a tool call that can't be read, and names this beside its word for filtered answers. */
const GARBLED = /malformed|unexpected_tool_call/;
const DECLINED = /refusal|filter|safety|prohibited|block|recitation|spii|image_other/;

/** Reads the word by which a service, each with its own, says why its answer ended. */
export function endingOf(word: unknown): Ending {
  const said = typeof word === 'string' ? word.toLowerCase() : '';
  if (WHOLE.includes(said)) return 'whole';
  if (CUT.includes(said)) return 'cut';
  return DECLINED.test(said) && !GARBLED.test(said) ? 'declined' : 'broken off';
}

/** The failure for an answer that is no finished work, also when it holds some text. */
export function unfinished(ending: Ending, provider: ProviderId, used: Partial<AiResult>): AiError | null {
  if (ending === 'declined') return declined(provider, used);
  return ending === 'broken off' ? brokenOff(provider, used) : null;
}
