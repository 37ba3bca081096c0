import { list } from '../../src/base/core/read.js';
import { answerFor, tokens, type Question } from './answers.js';
import type { Asked, Reply } from './server.js';

/** The chat-completions answer that four providers share. */
export function completion({ body }: Asked): Reply {
  const question: Question = { system: '', messages: list(body.messages) };
  const text = answerFor(question);
  const prompt_tokens = tokens(question);
  const completion_tokens = tokens(text);
  return {
    body: {
      id: 'chatcmpl-Test',
      object: 'chat.completion',
      created: 1_797_000_000,
      model: body.model,
      choices: [
        {
          index: 0,
          message: { role: 'assistant', content: text, refusal: null },
          logprobs: null,
          finish_reason: 'stop',
        },
      ],
      usage: { prompt_tokens, completion_tokens, total_tokens: prompt_tokens + completion_tokens },
    },
  };
}

export function hasKey({ headers }: Asked): boolean {
  return /^Bearer \S+$/.test(headers.authorization ?? '');
}
