import { fields, list } from '../../src/base/core/read.js';
import type { Fields } from '../../src/base/core/result.js';
import { builds, buildTurn } from './builder.js';
import { answerFor, tokens, withinLimit, type Question } from './answers.js';
import { FOUND } from './found.js';
import { judge } from './printers/seen.js';
import type { Reply, Service } from './server.js';

const refuse = (status: number, type: string, message: string, headers = {}): Reply => ({
  status,
  headers: { 'request-id': 'req_011CTest', ...headers },
  body: { type: 'error', error: { type, message }, request_id: 'req_011CTest' },
});

/** Stands in for Claude's Messages API. */
export const anthropic: Service = {
  name: 'anthropic',
  thinks: true,
  env: (url) => ({ PLM_ANTHROPIC: url }),

  refusals: {
    'wrong key': refuse(401, 'authentication_error', 'invalid x-api-key'),
    'no such model': refuse(404, 'not_found_error', 'model: claude-0'),
    'too big': refuse(413, 'request_too_large', 'Request exceeds the maximum size'),
    full: refuse(429, 'rate_limit_error', 'This request would exceed your rate limit.', {
      'retry-after': '58',
    }),
    overloaded: refuse(529, 'overloaded_error', 'Overloaded'),
    declines: {
      body: {
        type: 'message',
        role: 'assistant',
        content: [],
        stop_reason: 'refusal',
        usage: { input_tokens: 400, output_tokens: 3 },
      },
    },
  },

  async answer({ path, headers, body }) {
    if (path !== '/v1/messages') return refuse(404, 'not_found_error', 'Not found');
    if (!headers['x-api-key']) return refuse(401, 'authentication_error', 'x-api-key header is required');
    if (!headers['anthropic-version'])
      return refuse(400, 'invalid_request_error', 'anthropic-version: header is required');
    if (!body.max_tokens) return refuse(400, 'invalid_request_error', 'max_tokens: Field required');
    if (builds(body.tools)) return designer(body);
    const question: Question = { system: String(body.system ?? ''), messages: list(body.messages) };
    const { text, cut, outTok } = withinLimit(
      (await checked(question)) ?? answerFor(question),
      body.max_tokens,
    );
    const searches = list(body.tools).some((tool) => JSON.stringify(tool).includes('web_search_')) ? 1 : 0;
    return {
      headers: { 'request-id': 'req_011CTest' },
      body: {
        id: 'msg_01Test',
        type: 'message',
        role: 'assistant',
        model: body.model,
        content: [...(searches ? search() : []), { type: 'text', text }],
        stop_reason: cut ? 'max_tokens' : 'end_turn',
        stop_sequence: null,
        usage: {
          input_tokens: tokens(question) + searches * 9000,
          cache_creation_input_tokens: 0,
          cache_read_input_tokens: 0,
          output_tokens: outTok,
          ...(searches && { server_tool_use: { web_search_requests: searches } }),
        },
      },
    };
  },
};

/** Answers a check of a printer's camera picture. Returns null for other requests. */
async function checked({ system, messages }: Question): Promise<string | null> {
  if (!system.startsWith('You look at one camera picture of a 3D printer')) return null;
  const [picture] = list(fields(messages[0]).content).map((part) => fields(fields(part).source).data);
  return judge(Buffer.from(String(picture), 'base64'));
}

function search(): object[] {
  const id = 'srvtoolu_01Test';
  return [
    { type: 'server_tool_use', id, name: 'web_search', input: { query: 'small business prices' } },
    {
      type: 'web_search_tool_result',
      tool_use_id: id,
      content: FOUND.map(({ url, title }) => ({
        type: 'web_search_result',
        url,
        title,
        encrypted_content: 'EqgfCioIARgB',
        page_age: 'December 2, 2026',
      })),
    },
  ];
}

/** Answers the 3D designer with text and a tool call. The earlier conversation counts as read from the cache. */
function designer({ model, messages, system }: Fields): Reply {
  const turns = list(messages).map(fields);
  const wrong = unanswered(turns);
  if (wrong) return refuse(400, 'invalid_request_error', wrong);
  const { text, call } = buildTurn(turns);
  const before = turns.length > 1 ? tokens(turns.slice(0, -1)) : 0;
  return {
    headers: { 'request-id': 'req_011CTest' },
    body: {
      id: 'msg_01Test',
      type: 'message',
      role: 'assistant',
      model,
      content: [
        ...(text ? [{ type: 'text', text }] : []),
        { type: 'tool_use', id: `toolu_01Test${turns.length}`, ...call },
      ],
      stop_reason: 'tool_use',
      stop_sequence: null,
      usage: {
        input_tokens: 12,
        cache_creation_input_tokens: tokens(turns.at(-1)) + (before ? 0 : tokens(system)),
        cache_read_input_tokens: before && before + tokens(system),
        output_tokens: tokens([text, call]),
      },
    },
  };
}

/** Returns an error if a tool call isn't answered in the very next message, or an empty string. */
function unanswered(turns: Fields[]): string {
  for (const [i, { role, content }] of turns.entries()) {
    if (role !== 'assistant') continue;
    const ids = list(content)
      .map(fields)
      .filter(({ type }) => type === 'tool_use')
      .map(({ id }) => id);
    const answered = list(turns[i + 1]?.content).map((block) => fields(block).tool_use_id);
    if (ids.some((id) => !answered.includes(id)))
      return `messages.${i}: \`tool_use\` ids were found without \`tool_result\` blocks immediately after: ${ids.join(', ')}.`;
  }
  return '';
}
