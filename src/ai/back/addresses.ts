import { isProvider, PROV, type ProviderId } from '../core/providers.js';

/** Services that no agent runs on. */
const MORE = {
  researchGemini: 'https://generativelanguage.googleapis.com/v1beta',
  perplexity: 'https://api.perplexity.ai',
  tripo: 'https://openapi.tripo3d.ai',
  meshy: 'https://api.meshy.ai',
};

type AddressName = ProviderId | keyof typeof MORE;

// An owner's copy must never send a key where a variable of the environment says, so this stays off until the
// shell knows that the build is not an installed one.
let packaged = true;

export const isPackaged = () => packaged;

export function setPackaged(value: boolean): void {
  packaged = value;
}

/** The base address of a service's API. Asked at every request: PLM_OPENAI and the like lead a developer's copy elsewhere. */
export function base(name: AddressName): string {
  const variable = `PLM_${name.replace(/[A-Z]/g, '_$&').toUpperCase()}`;
  return (!packaged && process.env[variable]) || (isProvider(name) ? PROV[name].api : MORE[name]);
}

export const bearer = (key: string) => ({ authorization: `Bearer ${key}` });

interface Keyed {
  url: string;
  headers: Record<string, string>;
}

/**
 * Where a service is asked for text, or for what else lies at `path`, with its key as it wants to see it. Address and key
 * come from here together, so that no key goes to another company.
 */
export function keyed(provider: ProviderId, key: string, path?: string): Keyed {
  return PROV[provider].speaks === 'messages'
    ? {
        url: base(provider) + (path ?? '/v1/messages'),
        headers: { 'x-api-key': key, 'anthropic-version': '2023-06-01' },
      }
    : { url: base(provider) + (path ?? '/chat/completions'), headers: bearer(key) };
}

/** Google's own format, for what it can't do in chat completions. Its address lies above theirs. */
export function keyedGoogle(provider: ProviderId, key: string, model: string): Keyed {
  const url = `${base(provider).replace(/\/openai$/, '')}/models/${encodeURIComponent(model)}:generateContent`;
  return { url, headers: { 'x-goog-api-key': key } };
}
