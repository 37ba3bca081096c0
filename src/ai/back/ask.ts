import type { ProviderId } from '../core/providers.js';
import type { AiResult } from '../core/request.js';
import { askChat, bearer, CHAT, chatUrl, hello, isChatProvider } from './chat.js';
import { AiError } from './errors.js';
import { Gemini, type GeminiTest } from './gemini/gemini.js';
import { askClaude, claudeRequest } from './messages.js';
import type { Outside } from './outside.js';
import { createPost, type Post } from './post.js';
import type { KeyedRequest } from './request.js';

/** The one way of asking a provider for text on the owner's own key. */
export class Providers {
  readonly post: Post;
  readonly gemini: Gemini;

  constructor(readonly outside: Outside) {
    this.post = createPost(outside);
    this.gemini = new Gemini(outside, this.post);
  }

  async call(request: KeyedRequest): Promise<AiResult> {
    if (request.provider === 'anthropic') return askClaude(this.post, request);
    if (request.provider === 'gemini') return this.gemini.ask(request);
    return askChat(this.post, request);
  }

  async testKey(provider: ProviderId, key: string, model: string): Promise<true | GeminiTest> {
    const options = { provider, timeoutMs: 60_000 };
    if (provider === 'gemini') return this.gemini.test(key, model);
    if (provider === 'anthropic') {
      const { url, headers } = claudeRequest(key);
      const messages = [{ role: 'user', content: 'Reply with OK.' }];
      await this.post(url, headers, { model, max_tokens: 5, messages }, options);
    } else if (isChatProvider(provider)) {
      await this.post(chatUrl(provider), bearer(key), hello(model, CHAT[provider].cap), options);
    } else throw new AiError('Unknown AI provider.');
    return true;
  }
}
