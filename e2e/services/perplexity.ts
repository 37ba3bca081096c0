import { answerFor, tokens } from './answers.js';
import { hasKey } from './chat.js';
import { FOUND } from './found.js';
import type { Asked, Reply, Service } from './server.js';

const refuse = (status: number, type: string, message: string): Reply => ({
  status,
  body: { error: { message, type, code: status } },
});

const WRONG_KEY = refuse(401, 'invalid_api_key', 'Invalid API key provided.');

/** Stands in for Perplexity, which "Live Research" and "Find me a model" use to search the web. */
export const perplexity: Service = {
  name: 'perplexity',
  thinks: true,
  env: (url) => ({ PLM_PERPLEXITY: url }),
  refusals: {
    'wrong key': WRONG_KEY,
    full: refuse(
      401,
      'insufficient_quota',
      'You exceeded your current quota, please check your billing details.',
    ),
    'too fast': refuse(429, 'rate_limit_exceeded', 'Request rate limit exceeded.'),
    overloaded: refuse(500, 'internal_server_error', 'Internal server error'),
  },
  answer(asked) {
    if (!hasKey(asked)) return WRONG_KEY;
    if (asked.path === '/search') return search(asked);
    if (asked.path === '/v1/agent') return lookup(asked);
    return { status: 404, body: { error: { message: 'Not found' } } };
  },
};

function lookup({ body }: Asked): Reply {
  const text = answerFor({ system: '', messages: [{ role: 'user', content: body.input }] });
  return {
    body: {
      id: 'resp_test',
      status: 'completed',
      output: [
        { type: 'search_results', results: FOUND },
        {
          type: 'message',
          role: 'assistant',
          content: [{ type: 'output_text', text, annotations: [] }],
        },
      ],
      usage: {
        input_tokens: tokens(body.input),
        output_tokens: tokens(text),
        cost: { currency: 'USD', total_cost: 0.0062 },
      },
    },
  };
}

const MODELS = [
  ['https://www.printables.com/model/101-phone-stand', 'Phone stand, folds flat', 'License: CC BY 4.0'],
  [
    'https://www.thingiverse.com/thing:102',
    'Desk phone holder',
    'Creative Commons Attribution Non-Commercial',
  ],
  ['https://makerworld.com/en/models/103', 'Phone stand with cable clip', 'Standard Digital File License'],
  ['https://thangs.com/designer/ada/3d-model/104', 'Minimal phone dock', ''],
];

function search({ body }: Asked): Reply {
  const models = Array.isArray(body.search_domain_filter);
  const results = models ? MODELS.map(([url, title, snippet]) => ({ url, title, snippet })) : FOUND;
  return { body: { id: 'search_test', results: results.slice(0, Number(body.max_results) || 10) } };
}
