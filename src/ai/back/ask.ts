import { PROV, type ProviderId } from '../core/providers.js';
import type { AiResult } from '../core/request.js';
import { keyed } from './addresses.js';
import { readable } from './attachments.js';
import { askChat, hello } from './chat.js';
import { AiError } from './errors.js';
import { Gemini, type KeyFound } from './gemini/gemini.js';
import { ListedModels } from './listed_models.js';
import { askMessages } from './messages.js';
import type { Outside } from './outside.js';
import { createPost, type Post } from './post.js';
import type { KeyedRequest } from './request.js';

/**
 * Token limit of a key test. The answer is only "OK", but some models refuse a request that leaves no room for
 * thinking.
 */
const TEST_ANSWER = 1000;

/** Added to the system prompt. The AI writes its own search queries, and they go to a search engine. */
const SEARCHES =
  '\n\nWhen you search the web, search for the thing only: no names of people, no addresses, phone numbers or order numbers.';

/** Sends text requests to the AI providers. Only Live Research sends its own, in `src/research/back/send.ts`. */
export class Providers {
  readonly post: Post;
  readonly gemini: Gemini;
  readonly models: ListedModels;

  constructor(readonly outside: Outside) {
    this.post = createPost(outside);
    this.gemini = new Gemini(outside, this.post);
    this.models = new ListedModels(outside.now);
  }

  async call(given: KeyedRequest): Promise<AiResult> {
    const request = {
      ...given,
      ...(given.web && { system: given.system + SEARCHES }),
      ...(given.attachments && { attachments: await readable(given.attachments) }),
    };
    const { provider } = request;
    const ask = (attempt: KeyedRequest) =>
      provider === 'gemini'
        ? this.gemini.ask(attempt)
        : (PROV[provider].speaks === 'messages' ? askMessages : askChat)(this.post, attempt);
    const { answer, model, from } = await this.models.use(provider, request.model, (model) =>
      ask({ ...request, model }).catch((error: unknown) => {
        if (error instanceof AiError && error.used) error.used.model ??= model;
        throw error;
      }),
    );
    return { ...answer, ...(from && { model: answer.model ?? model, switched: { from, why: 'gone' } }) };
  }

  async testKey(provider: ProviderId, key: string, model: string): Promise<true | KeyFound> {
    if (provider === 'gemini') {
      const test = (candidate: string) => this.gemini.test(key, candidate);
      const { answer, from } = await this.models.use(provider, model, test, { anew: true });
      return from && answer.model ? { ...answer, from, why: 'gone' } : answer;
    }
    const { url, headers } = keyed(provider, key);
    const { cap } = PROV[provider];
    const { from, ...used } = await this.models.use(
      provider,
      model,
      (model) => this.post(url, headers, hello(model, cap, TEST_ANSWER), { provider, timeoutMs: 60_000 }),
      { anew: true },
    );
    return from ? { model: used.model, from, why: 'gone' } : true;
  }
}
