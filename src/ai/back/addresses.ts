import { isProvider, PROV, type ProviderId } from '../core/providers.js';

/** Services that agents can't run on. Pelmora uses them for web research and 3D models. */
const MORE = {
  researchGemini: 'https://generativelanguage.googleapis.com/v1beta',
  perplexity: 'https://api.perplexity.ai',
  tripo: 'https://openapi.tripo3d.ai',
  meshy: 'https://api.meshy.ai',
};

type AddressName = ProviderId | keyof typeof MORE;

// True until the shell knows better: an installed Pelmora must never send a key to an address from an environment
// variable.
let packaged = true;

export const isPackaged = () => packaged;

export function setPackaged(value: boolean): void {
  packaged = value;
}

/**
 * Returns the base URL of a service's API. In a developer's copy, environment variables such as PLM_OPENAI override
 * it. Call this for each request, because whether this is a developer's copy is only known after the start.
 */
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
 * Returns the URL of a provider's text requests, or of another `path` of its API, and the headers with the owner's
 * key. Both are built together, so that a key can't go to another company.
 */
export function keyed(provider: ProviderId, key: string, path?: string): Keyed {
  return PROV[provider].speaks === 'messages'
    ? {
        url: base(provider) + (path ?? '/v1/messages'),
        headers: { 'x-api-key': key, 'anthropic-version': '2023-06-01' },
      }
    : { url: base(provider) + (path ?? '/chat/completions'), headers: bearer(key) };
}

/**
 * Like keyed(), but for Google's native API, which can search the web and make pictures. Its URL is that of chat
 * completions without "/openai".
 */
export function keyedGoogle(provider: ProviderId, key: string, model: string): Keyed {
  const url = `${base(provider).replace(/\/openai$/, '')}/models/${encodeURIComponent(model)}:generateContent`;
  return { url, headers: { 'x-goog-api-key': key } };
}
