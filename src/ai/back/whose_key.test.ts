import { expect, it } from 'vitest';
import { FakeOutside } from '../fixtures/outside.js';
import { MODELS } from '../core/models.js';
import { PROV, PROVIDERS } from '../core/providers.js';
import { Providers } from './ask.js';
import { draw } from './pictures/draw.js';

const PNG = { name: 'logo.png', mime: 'image/png', data: 'cG5n' };

it.each(PROVIDERS)(
  'the key of %s is sent to its own company only, whatever it is used for',
  async (provider) => {
    const key = `key-of-${provider}`;
    const { signal } = new AbortController();
    // Some requests are only sent after another one was refused.
    for (const status of [200, 404]) {
      const outside = new FakeOutside(() => ({ status }));
      const ai = new Providers(outside);
      const picture = { provider, key, signal, prompt: 'A logo' };
      const uses = MODELS[provider].flatMap((model) => [
        () => ai.testKey(provider, key, model),
        () => ai.call({ provider, key, model, system: 'S', task: 'T' }),
        () => ai.call({ provider, key, model, system: 'S', task: 'T', web: true }),
      ]);
      if (PROV[provider].draws)
        uses.push(
          () => draw(ai.post, { ...picture, references: [] }) as never,
          () => draw(ai.post, { ...picture, references: [PNG] }) as never,
        );
      for (const use of uses) await use().catch(() => {});
      expect(outside.requests.length).toBeGreaterThan(uses.length / 2);
      for (const { url, headers } of outside.requests) {
        expect(new URL(url).host).toBe(new URL(PROV[provider].api).host);
        expect(Object.values(headers).join(' ')).toContain(key);
      }
    }
  },
);
