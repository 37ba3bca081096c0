import { list } from '../../src/base/core/read.js';
import { completion, hasKey } from './chat.js';
import { drawing } from './drawing.js';
import type { Asked, Reply, Service } from './server.js';

const refuse = (status: number, type: string, code: string | null, message: string, headers = {}): Reply => ({
  status,
  headers: { 'x-request-id': 'req_test', ...headers },
  body: { error: { message, type, param: null, code } },
});

/** Models that OpenAI ended on December 11, 2026. */
const RETIRED: readonly unknown[] = ['gpt-5', 'gpt-5-mini'];

const unknown = (model: string) =>
  refuse(
    404,
    'invalid_request_error',
    'model_not_found',
    `The model \`${model}\` does not exist or you do not have access to it.`,
  );

/** Stands in for OpenAI's chat completions and pictures. */
export const openai: Service = {
  name: 'openai',
  thinks: true,
  env: (url) => ({ PLM_OPENAI: `${url}/v1` }),

  refusals: {
    'wrong key': refuse(
      401,
      'invalid_request_error',
      'invalid_api_key',
      'Incorrect API key provided: sk-proj-********test. You can find your API key at https://platform.openai.com/account/api-keys.',
    ),
    'no such model': unknown('gpt-0'),
    'not verified': refuse(
      403,
      'invalid_request_error',
      null,
      'Your organization must be verified to use the model `gpt-image-2`. Please go to: https://platform.openai.com/settings/organization/general and click on Verify Organization.',
    ),
    full: refuse(
      429,
      'insufficient_quota',
      'insufficient_quota',
      'You exceeded your current quota, please check your plan and billing details.',
    ),
    'too fast': refuse(
      429,
      'requests',
      'rate_limit_exceeded',
      'Rate limit reached. Please try again in 1s.',
      {
        'retry-after': '1',
      },
    ),
    overloaded: refuse(
      503,
      'server_error',
      null,
      'The engine is currently overloaded, please try again later',
    ),
  },

  answer(asked) {
    if (!hasKey(asked)) return refuse(401, 'invalid_request_error', null, "You didn't provide an API key.");
    if (asked.path.startsWith('/v1/images/')) return pictures(asked);
    if (asked.path !== '/v1/chat/completions')
      return refuse(404, 'invalid_request_error', null, `Invalid URL (POST ${asked.path})`);
    if (asked.body.max_tokens)
      return refuse(
        400,
        'invalid_request_error',
        'unsupported_parameter',
        "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead.",
      );
    const { model, tools, reasoning_effort } = asked.body;
    if (RETIRED.includes(model)) return unknown(String(model));
    if (String(model).startsWith('gpt-5.6') && list(tools).length && reasoning_effort !== 'none')
      return refuse(
        400,
        'invalid_request_error',
        null,
        "Function tools with reasoning_effort are not supported for this model in /v1/chat/completions. Set reasoning_effort to 'none'.",
      );
    if (String(model).includes('luna') && JSON.stringify(asked.body.messages).includes('"type":"file"'))
      return refuse(400, 'invalid_request_error', null, 'This model does not support file content.');
    return completion(asked);
  },
};

async function pictures({ path, body, raw }: Asked): Promise<Reply> {
  // Edits are sent as a form, whose text fields are readable in the raw bytes.
  const field = (name: string) =>
    path.endsWith('/edits')
      ? new RegExp(`name="${name}"\\r\\n\\r\\n([^\\r]*)`).exec(raw.toString('latin1'))?.[1]
      : body[name];
  const size = String(field('size') ?? '1024x1024');
  const [width, height] = size.split('x').map(Number);
  const picture = await drawing(String(field('prompt')), width / 2, height / 2);
  return {
    body: {
      created: 1_797_000_000,
      background: 'opaque',
      output_format: 'png',
      quality: field('quality'),
      size,
      data: [{ b64_json: picture.toString('base64') }],
      usage: { input_tokens: 60, output_tokens: 1056, total_tokens: 1116 },
    },
  };
}
