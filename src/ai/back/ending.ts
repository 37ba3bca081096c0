import { brokenOff, declined, type AiError } from './errors.js';
import type { ProviderId } from '../core/providers.js';
import type { AiResult } from '../core/request.js';

/** How an answer ended. 'cut' means that it reached the length limit, so the AI can continue it. */
export type Ending = 'whole' | 'cut' | 'declined' | 'broken off';

const WHOLE = ['stop', 'end_turn', 'stop_sequence', 'completed', 'tool_calls', 'tool_use', 'function_call'];
const CUT = ['length', 'max_tokens', 'max_output_tokens', 'model_context_window_exceeded', 'pause_turn'];
/**
 * Gemini reports a tool call that it garbled as a filtered answer, and adds one of these words. The provider didn't
 * refuse anything then.
 */
const GARBLED = /malformed|unexpected_tool_call/;
const DECLINED = /refusal|filter|safety|prohibited|block|recitation|spii|image_other/;

/** Translates the finish reason of any provider. Each provider has its own words. */
export function endingOf(finishReason: unknown): Ending {
  const reason = typeof finishReason === 'string' ? finishReason.toLowerCase() : '';
  if (WHOLE.includes(reason)) return 'whole';
  if (CUT.includes(reason)) return 'cut';
  return DECLINED.test(reason) && !GARBLED.test(reason) ? 'declined' : 'broken off';
}

/** Returns the error for an answer that was declined or broken off, even if it contains some text. Otherwise null. */
export function unfinished(ending: Ending, provider: ProviderId, used: Partial<AiResult>): AiError | null {
  if (ending === 'declined') return declined(provider, used);
  return ending === 'broken off' ? brokenOff(provider, used) : null;
}
