import { ApiError, declined, endingOf, keyed, post, useModel, withoutBlanks } from '../../ai/back/api.js';
import { count, fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import type { BuildUsage } from '../core/channels.js';
import {
  KEEP_IMAGES,
  MAX_TOKENS,
  PRUNED,
  TURN_MS,
  type Chat,
  type ChatOptions,
  type Picture,
  type ToolResult,
  type Turn,
} from './chat.js';

/**
 * Old pictures are removed once there are more than this. Each removal changes earlier messages, which the provider
 * then can't read from its cache, so several pictures are removed at once.
 */
const PRUNE_AT = KEEP_IMAGES + 3;
const CACHED = { cache_control: { type: 'ephemeral' } };
const NO_REPLY = { type: 'text', text: '(no reply)' };
const BINDING_BETA = 'thinking-binding-controls-2026-08-01';
const THINK_BOUND =
  /bound to a different conversation|prefix_mismatch|invalid `?signature`? in `?(redacted_)?thinking`? block/i;

interface Message {
  role: 'user' | 'assistant';
  content: Fields[];
}

/** A conversation in the format of Anthropic's Messages API. */
export class AnthropicChat implements Chat {
  private readonly messages: Message[] = [];
  private readonly tools: object[];
  /**
   * How Claude's earlier thinking is sent back. Claude signs it together with the messages before it, so the
   * signature doesn't match anymore once old pictures are removed. `keep` sends the thinking as it came, `drop` asks
   * Claude to ignore whatever doesn't match, and `strip` leaves out all thinking.
   */
  private binding: 'keep' | 'drop' | 'strip' = 'keep';

  private model: string;

  constructor(private readonly options: ChatOptions) {
    this.model = options.model;
    this.tools = options.tools.map(({ name, description, parameters }) => ({
      name,
      description,
      input_schema: parameters,
    }));
  }

  start(words: string, pictures: Picture[]): void {
    this.ask([...pictures.map(picture), { type: 'text', text: words }]);
  }

  say(words: string): void {
    this.ask([{ type: 'text', text: words }]);
  }

  results(results: ToolResult[], note?: string): void {
    const answers = results.map(({ id, text: words, error, image }) => ({
      type: 'tool_result',
      tool_use_id: id,
      ...(error && { is_error: true }),
      content: [
        { type: 'text', text: words },
        ...(image ? [picture({ mime: 'image/png', data: image })] : []),
      ],
    }));
    this.ask(note ? [...answers, { type: 'text', text: note }] : answers);
  }

  async turn(usage: BuildUsage, signal: AbortSignal): Promise<Turn> {
    const data = await this.send(signal);
    const used = fields(data.usage);
    usage.inTok += Math.round(
      count(used.input_tokens) +
        1.25 * count(used.cache_creation_input_tokens) +
        0.1 * count(used.cache_read_input_tokens),
    );
    usage.outTok += count(used.output_tokens);
    const ending = endingOf(data.stop_reason);
    if (ending === 'declined') throw declined(this.options.provider, {});
    const content = list(data.content).map(fields);
    const kept = withoutBlanks(content);
    // Claude refuses a conversation in which a reply is empty or ends with thinking.
    if (!kept.length || isThinking(kept.at(-1)!)) kept.push(NO_REPLY);
    this.messages.push({ role: 'assistant', content: kept });
    return {
      text: content
        .map((block) => (block.type === 'text' ? text(block.text) : ''))
        .join('')
        .trim(),
      calls: content
        .filter(({ type }) => type === 'tool_use')
        .map(({ id, name, input }) => ({ id: text(id), name: text(name), input: fields(input) })),
      cut: ending === 'cut',
    };
  }

  prune(): void {
    const results = this.messages
      .flatMap(({ content }) => content)
      .filter(({ type }) => type === 'tool_result')
      .map(({ content }) => content as Fields[]);
    const seen = results.flatMap((content) => content.filter(({ type }) => type === 'image'));
    if (seen.length <= PRUNE_AT) return;
    const old = new Set(seen.slice(0, -KEEP_IMAGES));
    for (const content of results)
      content.forEach((block, i) => {
        if (old.has(block)) content[i] = PRUNED;
      });
  }

  private ask(content: Fields[]): void {
    this.messages.push({ role: 'user', content });
  }

  private async send(signal: AbortSignal): Promise<Fields> {
    const { answer, model } = await useModel(this.options.provider, this.model, (candidate) =>
      this.sendTo(candidate, signal),
    );
    if (model !== this.model) this.options.onModel?.((this.model = model));
    return answer;
  }

  private async sendTo(model: string, signal: AbortSignal): Promise<Fields> {
    const { provider, key, system } = this.options;
    const { url, headers } = keyed(provider, key);
    for (;;) {
      const dropping = this.binding === 'drop';
      const body = {
        model,
        max_tokens: MAX_TOKENS,
        system: [{ type: 'text', text: system, ...CACHED }],
        tools: this.tools,
        messages: this.sent(),
        ...(dropping && {
          thinking: { type: 'adaptive', block_binding: { prefix_mismatch_behavior: 'drop_block' } },
        }),
      };
      try {
        return await post(url, { ...headers, ...(dropping && { 'anthropic-beta': BINDING_BETA }) }, body, {
          provider,
          timeoutMs: TURN_MS,
          signal,
        });
      } catch (error) {
        if (!(error instanceof ApiError) || error.status !== 400) throw error;
        if (dropping) this.binding = 'strip';
        else if (this.binding === 'keep' && THINK_BOUND.test(error.message)) this.binding = 'drop';
        else throw error;
      }
    }
  }

  /**
   * Returns the messages for the next request. The last one is marked, so that the provider caches the conversation
   * up to there.
   */
  private sent(): Message[] {
    const messages = this.messages.map(({ role, content }) => ({
      role,
      content: this.binding === 'strip' ? content.filter((block) => !isThinking(block)) : content,
    }));
    const last = messages.at(-1)!;
    const content = [...last.content.slice(0, -1), { ...last.content.at(-1), ...CACHED }];
    return [...messages.slice(0, -1), { ...last, content }];
  }
}

const isThinking = ({ type }: Fields) => type === 'thinking' || type === 'redacted_thinking';

function picture({ mime, data }: Picture): Fields {
  return { type: 'image', source: { type: 'base64', media_type: mime, data } };
}
