import { chatEnding, chatTokens, declined, gemini, keyed, post, useModel } from '../../ai/back/api.js';
import { waysOf } from '../../ai/core/models.js';
import { PROV } from '../../ai/core/providers.js';
import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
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

interface Options extends ChatOptions {
  /** Called before each wait for Gemini's rate limit. */
  onWait?: (seconds: number) => void;
}

/** A conversation in the format of OpenAI's Chat Completions API, which other services use, too. */
export class OpenAIChat implements Chat {
  private readonly messages: Fields[];
  private readonly tools: object[];

  private model: string;

  constructor(private readonly options: Options) {
    this.model = options.model;
    this.messages = [{ role: 'system', content: options.system }];
    this.tools = options.tools.map((tool) => ({ type: 'function', function: tool }));
  }

  start(words: string, pictures: Picture[]): void {
    this.messages.push({ role: 'user', content: [{ type: 'text', text: words }, ...pictures.map(picture)] });
  }

  say(words: string): void {
    this.messages.push({ role: 'user', content: words });
  }

  /**
   * Adds the results of tool calls. They can't contain pictures in this format, so the pictures follow in a message of
   * their own, as if the owner had attached them.
   */
  results(results: ToolResult[], note?: string): void {
    for (const { id, text: content } of results)
      this.messages.push({ role: 'tool', tool_call_id: id, content });
    const pictures = results.flatMap(({ image }) => (image ? [{ mime: 'image/png', data: image }] : []));
    const words = [pictures.length ? 'Preview image from look:' : '', note ?? ''].filter(Boolean);
    if (words.length) this.start(words.join('\n'), pictures);
  }

  async turn(usage: BuildUsage, signal: AbortSignal): Promise<Turn> {
    const data = await this.send(signal);
    const used = chatTokens(data.usage, 'prompt_tokens', 'completion_tokens');
    usage.inTok += used.inTok;
    usage.outTok += used.outTok;
    const choice = fields(list(data.choices)[0]);
    const message = fields(choice.message);
    const calls = list(message.tool_calls);
    const ending = chatEnding(choice);
    if (ending === 'declined') throw declined(this.options.provider, {});
    const lost = ending === 'broken off' && !calls.length;
    const said = text(message.content).trim();
    // Keep the calls exactly as they came, because Gemini expects its own marks in them.
    if (said || !lost)
      this.messages.push({
        role: 'assistant',
        ...this.acceptedContent(message.content, calls.length > 0),
        ...(calls.length && { tool_calls: calls }),
      });
    return {
      text: said,
      calls: calls.map(fields).map(({ id, function: asked }) => {
        const { name, arguments: given } = fields(asked);
        return { id: text(id), name: text(name), input: argumentsOf(text(given)) };
      }),
      cut: ending === 'cut',
      ...(lost && { lost }),
    };
  }

  prune(): void {
    let kept = 0;
    for (const { content } of this.messages.toReversed()) {
      if (!Array.isArray(content)) continue;
      for (let i = content.length - 1; i >= 0; i--)
        if (fields(content[i]).type === 'image_url' && ++kept > KEEP_IMAGES) content[i] = PRUNED;
    }
  }

  /**
   * Returns the `content` of a reply so that the service accepts it later. Gemini refuses a conversation with an
   * empty text in it, and Grok one with a reply that has no `content`.
   */
  private acceptedContent(content: unknown, calls: boolean): Fields {
    if (text(content).trim()) return { content };
    if (!calls) return { content: '(no reply)' };
    return this.options.provider === 'gemini' ? {} : { content: '' };
  }

  private async send(signal: AbortSignal): Promise<Fields> {
    const { provider, key, onWait, onModel } = this.options;
    const { url, headers } = keyed(provider, key);
    const body = (model: string) => ({
      model,
      messages: this.messages,
      tools: this.tools,
      [PROV[provider].cap]: MAX_TOKENS,
      ...(waysOf(provider, model).thinksNotWithTools && { reasoning_effort: 'none' }),
    });
    const { answer, model } = await useModel(provider, this.model, (candidate) =>
      provider === 'gemini'
        ? gemini.turn(key, body(candidate), { signal, onWait })
        : post(url, headers, body(candidate), { provider, timeoutMs: TURN_MS, signal }),
    );
    if (model !== this.model) onModel?.((this.model = model));
    return answer;
  }
}

function argumentsOf(given: string): Fields | null {
  try {
    const read: unknown = JSON.parse(given || '{}');
    return isRecord(read) ? read : null;
  } catch {
    return null;
  }
}

function picture({ mime, data }: Picture): Fields {
  return { type: 'image_url', image_url: { url: `data:${mime};base64,${data}` } };
}
