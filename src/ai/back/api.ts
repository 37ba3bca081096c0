import type { ProviderId } from '../core/providers.js';
import type { FailureWord } from '../core/request.js';
import type { AiContext } from './context.js';

export type { AiContext } from './context.js';

/** Answers ai:call, ai:stop, img:* and biz:from-site through ctx.handle. */
export function registerAi(_ctx: AiContext): void {}

/** Ends every AI request and picture job: the page that asked for them is gone. */
export function stopAiWork(): void {}

/** What a Gemini key test found; the other providers only answer true. */
export interface GeminiTest {
  model: string | null;
  from: string | null;
  why: string;
  keyOnly?: boolean;
  note?: string;
}

/** Fails with the owner's sentence as its message; whyOf() gives the failure's word. */
export async function testKey(_name: ProviderId, _key: string, _model: string): Promise<true | GeminiTest> {
  throw new Error("Testing a key isn't possible yet.");
}

export function whyOf(_error: unknown): FailureWord {
  return 'other';
}
