import { list } from '../../src/base/core/read.js';
import { builds, buildTurn } from './builder.js';
import { answerFor, tokens, withinLimit, type Question } from './answers.js';
import type { Asked, Reply } from './server.js';

/** Returns an answer in the chat-completions format, which four providers share. */
export function completion({ body }: Asked): Reply {
  const question: Question = { system: '', messages: list(body.messages) };
  const built = builds(body.tools) ? buildTurn(question.messages) : null;
  const limit = body.max_completion_tokens ?? body.max_tokens;
  const little = body.reasoning_effort === 'low' || body.reasoning_effort === 'none';
  const answer = built ? null : withinLimit(answerFor(question), limit, little);
  const text = built?.text ?? answer!.text;
  const tool_calls = built && [
    {
      id: `call_${question.messages.length}Test`,
      type: 'function',
      function: { name: built.call.name, arguments: JSON.stringify(built.call.input) },
    },
  ];
  const prompt_tokens = tokens(question);
  const completion_tokens = answer?.outTok ?? tokens([text, tool_calls]);
  return {
    body: {
      id: 'chatcmpl-Test',
      object: 'chat.completion',
      created: 1_797_000_000,
      model: body.model,
      choices: [
        {
          index: 0,
          message: {
            role: 'assistant',
            content: text || null,
            refusal: null,
            ...(tool_calls && { tool_calls }),
          },
          logprobs: null,
          finish_reason: tool_calls ? 'tool_calls' : answer?.cut ? 'length' : 'stop',
        },
      ],
      usage: { prompt_tokens, completion_tokens, total_tokens: prompt_tokens + completion_tokens },
    },
  };
}

export function hasKey({ headers }: Asked): boolean {
  return /^Bearer \S+$/.test(headers.authorization ?? '');
}
