import { list } from '../../src/base/core/read.js';
import { answerFor, tokens, withinLimit, type Question } from './answers.js';
import { completion, hasKey } from './chat.js';
import { FOUND } from './found.js';
import type { Asked, Reply, Service } from './server.js';

const refuse = (status: number, code: string, error: string): Reply => ({ status, body: { code, error } });

/** xAI reports a wrong key as status 400 instead of 401. */
const WRONG_KEY = refuse(
  400,
  'Client specified an invalid argument',
  'Incorrect API key provided: xa***st. You can obtain an API key from https://console.x.ai.',
);

export const grok: Service = {
  name: 'grok',
  thinks: true,
  env: (url) => ({ PLM_GROK: `${url}/v1` }),
  refusals: {
    'wrong key': WRONG_KEY,
    'no such model': refuse(
      404,
      'Some requested entity was not found',
      'The model grok-0 does not exist or your team does not have access to it.',
    ),
    'no credit': refuse(
      403,
      'The caller does not have permission to execute the specified operation',
      "Your newly created team doesn't have any credits yet. You can purchase credits on https://console.x.ai.",
    ),
    full: refuse(429, 'Some resource has been exhausted', 'Your team has used all available credits.'),
    overloaded: refuse(503, 'The service is currently unavailable', 'Service temporarily unavailable.'),
  },
  answer(asked) {
    if (!hasKey(asked)) return WRONG_KEY;
    if (asked.path === '/v1/chat/completions') return completion(asked);
    if (asked.path === '/v1/responses') return responses(asked);
    return { status: 404, body: '' };
  },
};

function responses({ body }: Asked): Reply {
  const question: Question = { system: '', messages: list(body.input) };
  const { text, cut, outTok } = withinLimit(answerFor(question), body.max_output_tokens);
  const searches = list(body.tools).length;
  return {
    body: {
      id: 'resp_test',
      object: 'response',
      status: cut ? 'incomplete' : 'completed',
      model: body.model,
      output: [
        ...Array.from({ length: searches }, (_, i) => ({
          type: 'web_search_call',
          id: `ws_${i}`,
          status: 'completed',
          action: { type: 'search', query: 'small business prices' },
        })),
        {
          type: 'message',
          id: 'msg_test',
          role: 'assistant',
          status: 'completed',
          content: [
            {
              type: 'output_text',
              text,
              annotations: FOUND.map(({ url, title }) => ({ type: 'url_citation', url, title })),
            },
          ],
        },
      ],
      usage: { input_tokens: tokens(question) + searches * 7000, output_tokens: outTok },
    },
  };
}
