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

/** Room for the thoughts before the OK: some models refuse a request that leaves them none. */
const TEST_ANSWER = 1000;

/** The AI words its searches itself, and they go on to a search engine. */
const SEARCHES =
  '\n\nWhen you search the web, search for the thing only: no names of people, no addresses, phone numbers or order numbers.';

/** The one way of asking a provider for text on the owner's own key. */
export class Providers {
  readonly post: Post;
  readonly gemini: Gemini;
  readonly models: ListedModels;

  constructor(readonly outside: Outside) {
    this.post = createPost(outside);
    this.gemini = new Gemini(outside, this.post);
    this.models = new ListedModels(outside.now);
  }

  async call(asked: KeyedRequest): Promise<AiResult> {
    const request = {
      ...asked,
      ...(asked.web && { system: asked.system + SEARCHES }),
      ...(asked.attachments && { attachments: await readable(asked.attachments) }),
    };
    const { provider } = request;
    const ask = (one: KeyedRequest) =>
      provider === 'gemini'
        ? this.gemini.ask(one)
        : (PROV[provider].speaks === 'messages' ? askMessages : askChat)(this.post, one);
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
      const test = (one: string) => this.gemini.test(key, one);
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
