import { fields, list, text as textOf } from '../../src/base/core/read.js';
import { PROV } from '../../src/ai/core/providers.js';
import { answerFor, tokens, withinLimit } from './answers.js';
import { completion, hasKey } from './chat.js';
import { drawing } from './drawing.js';
import { FOUND } from './found.js';
import type { Asked, Reply, Service } from './server.js';

/** Google's OpenAI-compatible API returns errors in a list, so this stand-in does too. */
const refuse = (code: number, status: string, message: string, details: object[] = []): Reply => ({
  status: code,
  body: [{ error: { code, message, status, details } }],
});

const limit = (quotaId: string, seconds: number) =>
  refuse(
    429,
    'RESOURCE_EXHAUSTED',
    'You exceeded your current quota, please check your plan and billing details.',
    [
      {
        '@type': 'type.googleapis.com/google.rpc.QuotaFailure',
        violations: [
          {
            quotaMetric: 'generativelanguage.googleapis.com/generate_content_free_tier_requests',
            quotaId,
            quotaValue: '20',
          },
        ],
      },
      { '@type': 'type.googleapis.com/google.rpc.RetryInfo', retryDelay: `${seconds}s` },
    ],
  );

const WRONG_KEY = refuse(400, 'INVALID_ARGUMENT', 'API key not valid. Please pass a valid API key.', [
  { '@type': 'type.googleapis.com/google.rpc.ErrorInfo', reason: 'API_KEY_INVALID' },
]);

/** Stands in for Google's Gemini: its OpenAI-compatible API for texts, its own API for pictures and web look-ups. */
export const gemini: Service = {
  name: 'gemini',
  thinks: true,
  env: (url) => ({
    PLM_GEMINI: `${url}/v1beta/openai`,
    PLM_RESEARCH_GEMINI: `${url}/v1beta`,
  }),
  refusals: {
    'wrong key': WRONG_KEY,
    'wrong country': refuse(400, 'FAILED_PRECONDITION', 'User location is not supported for the API use.'),
    full: limit('GenerateRequestsPerDayPerProjectPerModel-FreeTier', 38),
    'too fast': limit('GenerateRequestsPerMinutePerProjectPerModel-FreeTier', 1),
    overloaded: refuse(503, 'UNAVAILABLE', 'The model is overloaded. Please try again later.'),
  },
  answer(asked) {
    const { path, headers } = asked;
    if (path === '/v1beta/openai/models') return hasKey(asked) ? models() : WRONG_KEY;
    if (path === '/v1beta/openai/chat/completions') return hasKey(asked) ? completion(asked) : WRONG_KEY;
    const native = /^\/v1beta\/models\/([^:]+):generateContent$/.exec(path);
    if (!native) return refuse(404, 'NOT_FOUND', 'Not found');
    if (!headers['x-goog-api-key']) return WRONG_KEY;
    return fields(asked.body.generationConfig).responseModalities ? picture(asked) : lookup(asked);
  },
};

function models(): Reply {
  const data = Object.keys(PROV.gemini.models).map((id) => ({
    id: `models/${id}`,
    object: 'model',
    owned_by: 'google',
  }));
  return { body: { object: 'list', data } };
}

function promptOf({ body }: Asked): string {
  const parts = list(fields(list(body.contents)[0]).parts);
  return parts.map((part) => textOf(fields(part).text)).join(' ');
}

async function picture(asked: Asked): Promise<Reply> {
  const config = fields(fields(asked.body.generationConfig).imageConfig);
  const [wide, high] = String(config.aspectRatio ?? '1:1')
    .split(':')
    .map(Number);
  const side = 600 / Math.max(wide, high);
  const image = await drawing(promptOf(asked), wide * side, high * side);
  return candidate([
    { text: 'A first draft.', thought: true },
    { thought: true, inlineData: { mimeType: 'image/png', data: 'ZHJhZnQ=' } },
    { text: 'Here is your picture.' },
    { inlineData: { mimeType: 'image/png', data: image.toString('base64') } },
  ]);
}

function lookup(asked: Asked): Reply {
  const question = { system: '', messages: [{ role: 'user', content: promptOf(asked) }] };
  const { maxOutputTokens, thinkingConfig } = fields(asked.body.generationConfig);
  const little = fields(thinkingConfig).thinkingLevel === 'low';
  const { text, cut } = withinLimit(answerFor(question), maxOutputTokens, little);
  const grounding = {
    webSearchQueries: ['small business prices'],
    groundingChunks: FOUND.map(({ url, title }) => ({ web: { uri: url, title } })),
  };
  return candidate([{ text }], grounding, cut);
}

function candidate(parts: object[], groundingMetadata?: object, cut = false): Reply {
  return {
    body: {
      candidates: [
        {
          content: { role: 'model', parts },
          finishReason: cut ? 'MAX_TOKENS' : 'STOP',
          index: 0,
          ...(groundingMetadata && { groundingMetadata }),
        },
      ],
      usageMetadata: { promptTokenCount: 50, candidatesTokenCount: tokens(parts) },
    },
  };
}
