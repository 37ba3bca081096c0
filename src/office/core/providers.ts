import { PROVIDER_FACTS, PROVIDERS, type ProviderFacts, type ProviderId } from '../../ai/core/providers.js';
import type { Rate } from './state.js';

export interface ProviderInfo extends ProviderFacts {
  /** The company that bills the owner. */
  co: string;
  /** The models Settings offers; the first is the default. */
  models: readonly string[];
  /** The page where the owner makes a key. */
  keyUrl: string;
  help: string;
  /** It gives free keys. */
  free: boolean;
  /** US dollars for one web search. */
  search: number;
}

type Billing = Omit<ProviderInfo, keyof ProviderFacts>;

const BILLING: Record<ProviderId, Billing> = {
  anthropic: {
    co: 'Anthropic',
    models: ['claude-sonnet-5-5', 'claude-opus-5-5', 'claude-haiku-4-5-20251001'],
    keyUrl: 'https://console.anthropic.com/settings/keys',
    help: 'Create a key at console.anthropic.com → API Keys.',
    free: false,
    search: 0.01,
  },
  openai: {
    co: 'OpenAI',
    models: ['gpt-5.6-luna'],
    keyUrl: 'https://platform.openai.com/api-keys',
    help: 'Create a key at platform.openai.com → API keys.',
    free: false,
    search: 0,
  },
  gemini: {
    co: 'Google',
    models: ['gemini-3.6-flash', 'gemini-3.8-flash', 'gemini-3.5-flash-lite', 'gemini-3.1-pro-preview'],
    keyUrl: 'https://aistudio.google.com/apikey',
    help:
      'Get a free key at aistudio.google.com → Get API key. A free key has daily limits (late 2026): about 500 ' +
      'requests a day on Gemini 3.5 Flash-Lite, the best pick for everyday tasks, and about 20 a day on the bigger ' +
      'Flash models, which the 3D designer needs. Pelmora switches models by itself when one is slow or used up. ' +
      "Billing in AI Studio lifts the limits and unlocks Gemini Pro (paying for the Gemini app doesn't). Google may " +
      'use free-tier requests to improve its products.',
    free: true,
    search: 0,
  },
  grok: {
    co: 'xAI',
    models: ['grok-4.3', 'grok-4.7'],
    keyUrl: 'https://console.x.ai',
    help: 'Create a key at console.x.ai → API Keys.',
    free: false,
    search: 0.005,
  },
  deepseek: {
    co: 'DeepSeek',
    models: ['deepseek-flash', 'deepseek-v4-pro'],
    keyUrl: 'https://platform.deepseek.com/api_keys',
    help:
      'Create a key at platform.deepseek.com → API keys. The cheapest option. Text only: no PDFs, images, web ' +
      'search or 3D.',
    free: false,
    search: 0,
  },
};

export const PIDS = PROVIDERS;

export const PROV = Object.fromEntries(
  PIDS.map((id) => [id, { ...PROVIDER_FACTS[id], ...BILLING[id] }]),
) as Record<ProviderId, ProviderInfo>;

export const MODELS = Object.fromEntries(PIDS.map((id) => [id, PROV[id].models])) as Record<
  ProviderId,
  readonly string[]
>;

/** The providers the picture agent can draw with, the preferred one first. */
export const IMG_PROVS: readonly ProviderId[] = ['openai', 'gemini'];

/** Estimated US dollars per million tokens, input and output, by model. */
export function ratesAt(now: number): Record<string, readonly [number, number]> {
  const introductoryPrice = now < Date.UTC(2027, 0, 1);
  return {
    'claude-sonnet-5-5': [2, 10],
    'claude-opus-5-5': [4, 20],
    'claude-haiku-4-5-20251001': [1, 5],
    'gpt-5': [1.25, 10],
    'gpt-5-mini': [0.25, 2],
    'gpt-5.6-luna': [0.2, 1.2],
    'gpt-4.1-mini': [0.4, 1.6],
    'gemini-3.6-flash': [1.5, 7.5],
    'gemini-3.8-flash': introductoryPrice ? [0.75, 3.75] : [1.5, 7.5],
    'gemini-3.5-flash-lite': [0.3, 2.5],
    'gemini-3.1-pro-preview': [2, 12],
    'grok-4.3': [1.25, 2.5],
    'grok-4.7': [2, 6],
    // peak-hour prices
    'deepseek-flash': [0.3, 1.2],
    'deepseek-v4-pro': [1.32, 3.96],
  };
}

export const RATES = ratesAt(Date.now());

export function rateFor(model: string, rates = RATES): Rate | undefined {
  const row = Object.hasOwn(rates, model) ? rates[model] : undefined;
  return row && { in: row[0], out: row[1] };
}

export function provName(id: string): string {
  return Object.hasOwn(PROV, id) ? PROV[id as ProviderId].label : id;
}
